#pragma once

#include <platform/com/Com.h>
#include <platform/win32/Monitor.h>

// The part of DXGI that the engine calls: the cards of Gpu::Machine as adapters, their outputs, and swap chains
// that show their pictures on the screen of platform/win32.

inline constexpr HRESULT DXGI_STATUS_OCCLUDED = 0x087A0001;
inline constexpr HRESULT DXGI_ERROR_NOT_CURRENTLY_AVAILABLE = HRESULT( 0x887A0022 );
inline constexpr HRESULT DXGI_ERROR_SDK_COMPONENT_MISSING = HRESULT( 0x887A002D );

inline constexpr UINT DXGI_CREATE_FACTORY_DEBUG = 1;
inline constexpr UINT DXGI_ADAPTER_FLAG_SOFTWARE = 2;
inline constexpr UINT DXGI_ENUM_MODES_SCALING = 2;
inline constexpr UINT DXGI_MWA_NO_WINDOW_CHANGES = 1;
inline constexpr UINT DXGI_MWA_NO_ALT_ENTER = 2;
inline constexpr UINT DXGI_PRESENT_ALLOW_TEARING = 0x200;
inline constexpr UINT DXGI_SWAP_CHAIN_FLAG_ALLOW_MODE_SWITCH = 2;
inline constexpr UINT DXGI_SWAP_CHAIN_FLAG_ALLOW_TEARING = 0x800;

using DXGI_USAGE = UINT;
inline constexpr DXGI_USAGE DXGI_USAGE_RENDER_TARGET_OUTPUT = 0x20;
inline constexpr DXGI_USAGE DXGI_USAGE_UNORDERED_ACCESS = 0x400;

enum DXGI_GPU_PREFERENCE
{
    DXGI_GPU_PREFERENCE_HIGH_PERFORMANCE = 2
};

enum DXGI_FEATURE
{
    DXGI_FEATURE_PRESENT_ALLOW_TEARING
};

enum DXGI_MEMORY_SEGMENT_GROUP
{
    DXGI_MEMORY_SEGMENT_GROUP_LOCAL,
    DXGI_MEMORY_SEGMENT_GROUP_NON_LOCAL
};

enum DXGI_SCALING
{
    DXGI_SCALING_STRETCH
};

enum DXGI_SWAP_EFFECT
{
    DXGI_SWAP_EFFECT_DISCARD = 0,
    DXGI_SWAP_EFFECT_FLIP_DISCARD = 4
};

enum DXGI_ALPHA_MODE
{
    DXGI_ALPHA_MODE_UNSPECIFIED = 0,
    DXGI_ALPHA_MODE_IGNORE = 3
};

struct DXGI_ADAPTER_DESC
{
    WCHAR Description[128];
    UINT VendorId;
    UINT DeviceId;
    SIZE_T DedicatedVideoMemory;
};

struct DXGI_ADAPTER_DESC1 : DXGI_ADAPTER_DESC
{
    UINT Flags;
};

struct DXGI_QUERY_VIDEO_MEMORY_INFO
{
    UINT64 Budget;
    UINT64 CurrentUsage;
    UINT64 AvailableForReservation;
    UINT64 CurrentReservation;
};

struct DXGI_OUTPUT_DESC
{
    WCHAR DeviceName[32];
    Win32::RECT DesktopCoordinates;
    BOOL AttachedToDesktop;
    Win32::HMONITOR Monitor;
};

struct DXGI_MODE_DESC
{
    UINT Width;
    UINT Height;
    DXGI_RATIONAL RefreshRate;
    DXGI_FORMAT Format;
};

struct DXGI_RGB
{
    float Red;
    float Green;
    float Blue;
};

struct DXGI_GAMMA_CONTROL_CAPABILITIES
{
    UINT NumGammaControlPoints;
    float ControlPointPositions[1025];
};

struct DXGI_GAMMA_CONTROL
{
    DXGI_RGB Scale;
    DXGI_RGB Offset;
    DXGI_RGB GammaCurve[1025];
};

struct DXGI_SWAP_CHAIN_DESC
{
    DXGI_MODE_DESC BufferDesc;
    DXGI_SAMPLE_DESC SampleDesc;
    DXGI_USAGE BufferUsage;
    UINT BufferCount;
    Win32::HWND OutputWindow;
    BOOL Windowed;
    DXGI_SWAP_EFFECT SwapEffect;
    UINT Flags;
};

struct DXGI_SWAP_CHAIN_DESC1
{
    UINT Width;
    UINT Height;
    DXGI_FORMAT Format;
    BOOL Stereo;
    DXGI_SAMPLE_DESC SampleDesc;
    DXGI_USAGE BufferUsage;
    UINT BufferCount;
    DXGI_SCALING Scaling;
    DXGI_SWAP_EFFECT SwapEffect;
    DXGI_ALPHA_MODE AlphaMode;
    UINT Flags;
};

struct DXGI_SWAP_CHAIN_FULLSCREEN_DESC
{
    DXGI_RATIONAL RefreshRate;
    BOOL Windowed;
};

struct IDXGIOutput : IUnknown
{
    virtual HRESULT GetDesc( DXGI_OUTPUT_DESC* description ) = 0;
    /// Without `modes` it tells their number.
    virtual HRESULT GetDisplayModeList(
        DXGI_FORMAT format, UINT flags, UINT* count, DXGI_MODE_DESC* modes ) = 0;
    virtual HRESULT FindClosestMatchingMode(
        const DXGI_MODE_DESC* wanted, DXGI_MODE_DESC* closest, IUnknown* device ) = 0;
    virtual HRESULT GetGammaControlCapabilities( DXGI_GAMMA_CONTROL_CAPABILITIES* capabilities ) = 0;
    virtual HRESULT SetGammaControl( const DXGI_GAMMA_CONTROL* control ) = 0;
};

struct IDXGIAdapter : IUnknown
{
    virtual HRESULT GetDesc( DXGI_ADAPTER_DESC* description ) = 0;
    virtual HRESULT EnumOutputs( UINT index, IDXGIOutput** output ) = 0;
    /// Tells the driver's version.
    virtual HRESULT CheckInterfaceSupport( REFGUID name, LARGE_INTEGER* version ) = 0;
    /// A factory.
    virtual HRESULT GetParent( REFIID iid, void** parent ) = 0;
};

struct IDXGIAdapter1 : IDXGIAdapter
{
    virtual HRESULT GetDesc1( DXGI_ADAPTER_DESC1* description ) = 0;
};

struct IDXGIAdapter3 : IDXGIAdapter1
{
    virtual HRESULT QueryVideoMemoryInfo(
        UINT node, DXGI_MEMORY_SEGMENT_GROUP group, DXGI_QUERY_VIDEO_MEMORY_INFO* info ) = 0;
};

/// What a device of Direct3D 11 is to DXGI.
struct IDXGIDevice : IUnknown
{
    virtual HRESULT GetAdapter( IDXGIAdapter** adapter ) = 0;
};

struct IDXGIDevice1 : IDXGIDevice
{
};

struct IDXGISwapChain : IUnknown
{
    virtual HRESULT Present( UINT syncInterval, UINT flags ) = 0;
    virtual HRESULT GetBuffer( UINT index, REFIID iid, void** buffer ) = 0;
    /// Fails while anybody else holds one of the buffers. Zeros and DXGI_FORMAT_UNKNOWN keep the count and the
    /// format, and take the window's size.
    virtual HRESULT ResizeBuffers( UINT count, UINT width, UINT height, DXGI_FORMAT format, UINT flags ) = 0;
    virtual HRESULT GetDesc( DXGI_SWAP_CHAIN_DESC* description ) = 0;
    /// The state is lost when the window loses the focus.
    virtual HRESULT SetFullscreenState( BOOL fullscreen, IDXGIOutput* output ) = 0;
    virtual HRESULT GetFullscreenState( BOOL* fullscreen, IDXGIOutput** output ) = 0;
    virtual HRESULT GetContainingOutput( IDXGIOutput** output ) = 0;
};

struct IDXGISwapChain1 : IDXGISwapChain
{
};

struct IDXGISwapChain3 : IDXGISwapChain1
{
    virtual UINT GetCurrentBackBufferIndex() = 0;
};

struct IDXGIFactory1 : IUnknown
{
    virtual HRESULT EnumAdapters1( UINT index, IDXGIAdapter1** adapter ) = 0;
    virtual HRESULT MakeWindowAssociation( Win32::HWND window, UINT flags ) = 0;
    /// `device` is a queue of Direct3D 12 or a device of Direct3D 11.
    virtual HRESULT CreateSwapChain(
        IUnknown* device, const DXGI_SWAP_CHAIN_DESC* description, IDXGISwapChain** chain ) = 0;
};

struct IDXGIFactory2 : IDXGIFactory1
{
    virtual HRESULT CreateSwapChainForHwnd( IUnknown* device, Win32::HWND window,
        const DXGI_SWAP_CHAIN_DESC1* description, const DXGI_SWAP_CHAIN_FULLSCREEN_DESC* fullscreen,
        IDXGIOutput* restriction, IDXGISwapChain1** chain ) = 0;
};

struct IDXGIFactory5 : IDXGIFactory2
{
    virtual HRESULT CheckFeatureSupport( DXGI_FEATURE feature, void* data, UINT size ) = 0;
};

struct IDXGIFactory6 : IDXGIFactory5
{
    /// Cards with more memory come first.
    virtual HRESULT EnumAdapterByGpuPreference(
        UINT index, DXGI_GPU_PREFERENCE preference, REFIID iid, void** adapter ) = 0;
};

COM_IDENTIFY( IDXGIOutput )
COM_IDENTIFY( IDXGIAdapter )
COM_IDENTIFY( IDXGIAdapter1 )
COM_IDENTIFY( IDXGIAdapter3 )
COM_IDENTIFY( IDXGIDevice )
COM_IDENTIFY( IDXGIDevice1 )
COM_IDENTIFY( IDXGISwapChain )
COM_IDENTIFY( IDXGISwapChain1 )
COM_IDENTIFY( IDXGISwapChain3 )
COM_IDENTIFY( IDXGIFactory1 )
COM_IDENTIFY( IDXGIFactory2 )
COM_IDENTIFY( IDXGIFactory5 )
COM_IDENTIFY( IDXGIFactory6 )

HRESULT CreateDXGIFactory1( REFIID iid, void** factory );
HRESULT CreateDXGIFactory2( UINT flags, REFIID iid, void** factory );
