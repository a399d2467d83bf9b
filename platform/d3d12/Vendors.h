#pragma once

#include <functional>
#include <optional>

#include <platform/d3d12/D3D12.h>
#include <platform/dxgi/Dxgi.h>

// What the engine calls of the libraries that come with cards and tools. Each is a small table of functions, and
// absent unless a test installs it:
//
//     D3D12::GetVendorLibraries().pix = { { .PIXBeginEvent = ..., .PIXEndEvent = ... } };

enum AGSReturnCode
{
    AGS_SUCCESS,
    AGS_FAILURE
};

constexpr int AGS_MAKE_VERSION( int major, int minor, int patch )
{
    return major << 22 | minor << 12 | patch;
}

struct AGSContext;

struct AGSDeviceInfo
{
    enum AsicFamily
    {
        AsicFamily_Unknown = 0,
        AsicFamily_Vega = 6,
        AsicFamily_RDNA = 7
    };

    AsicFamily asicFamily = AsicFamily_Unknown;
    int deviceId = 0;
};

struct AGSGPUInfo
{
    const char* driverVersion = nullptr;
    const char* radeonSoftwareVersion = nullptr;
    int numDevices = 0;
    const AGSDeviceInfo* devices = nullptr;
};

struct AGSDX12DeviceCreationParams
{
    IDXGIAdapter* pAdapter;
    IID iid;
    D3D_FEATURE_LEVEL FeatureLevel;
};

struct AGSDX12ExtensionParams
{
    const WCHAR* pAppName;
    const WCHAR* pEngineName;
    unsigned appVersion;
    unsigned engineVersion;
    unsigned uavSlot;
};

struct AGSDX12ReturnedParams
{
    ID3D12Device* pDevice = nullptr; ///< with a reference for the caller
};

using GFSDK_Aftermath_Result = unsigned;
inline constexpr GFSDK_Aftermath_Result GFSDK_Aftermath_Result_Success = 1;
inline constexpr GFSDK_Aftermath_Result GFSDK_Aftermath_Result_Fail = 0xBAD00000;
inline constexpr unsigned GFSDK_Aftermath_Version_API = 0x20A;
inline constexpr unsigned GFSDK_Aftermath_GpuCrashDumpWatchedApiFlags_DX = 1;

enum GFSDK_Aftermath_FeatureFlags : unsigned
{
    GFSDK_Aftermath_FeatureFlags_EnableMarkers = 0x1,
    GFSDK_Aftermath_FeatureFlags_EnableResourceTracking = 0x2,
    GFSDK_Aftermath_FeatureFlags_GenerateShaderDebugInfo = 0x8,
    GFSDK_Aftermath_FeatureFlags_CallStackCapturing = 0x40000000
};

using PFN_GFSDK_Aftermath_GpuCrashDumpCb = void ( * )( const void* dump, UINT32 size, void* userData );

namespace D3D12
{

struct VendorLibraries
{
    struct Ags
    {
        std::function<AGSReturnCode( int version, AGSContext** context, AGSGPUInfo* info )> agsInitialize;
        std::function<AGSReturnCode( AGSContext*, const AGSDX12DeviceCreationParams*,
            const AGSDX12ExtensionParams*, AGSDX12ReturnedParams* )>
            agsDriverExtensionsDX12_CreateDevice;
        std::function<void( AGSContext* )> agsDeInitialize;
    };

    struct Aftermath
    {
        std::function<GFSDK_Aftermath_Result(
            unsigned version, unsigned watchedApis, unsigned flags, PFN_GFSDK_Aftermath_GpuCrashDumpCb )>
            GFSDK_Aftermath_EnableGpuCrashDumps;
        std::function<GFSDK_Aftermath_Result( unsigned version, unsigned features, ID3D12Device* )>
            GFSDK_Aftermath_DX12_Initialize;
        std::function<void()> GFSDK_Aftermath_DisableGpuCrashDumps;
    };

    /// Hears of events besides the command list.
    struct Pix
    {
        std::function<void( ID3D12GraphicsCommandList*, UINT64 colour, const char* text )> PIXBeginEvent;
        std::function<void( ID3D12GraphicsCommandList* )> PIXEndEvent;
    };

    /// The extension of a driver that has been loaded already.
    struct AmdMarkers
    {
        std::function<void( ID3D12GraphicsCommandList*, const char* text )> PushMarker;
        std::function<void( ID3D12GraphicsCommandList* )> PopMarker;
    };

    std::optional<Ags> ags;
    std::optional<Aftermath> aftermath;
    std::optional<Pix> pix;
    std::optional<AmdMarkers> amdMarkers;
};

/// Changed only while there is no device.
VendorLibraries& GetVendorLibraries();

} // namespace D3D12

void PIXBeginEvent( ID3D12GraphicsCommandList* list, UINT64 colour, const char* text );
void PIXEndEvent( ID3D12GraphicsCommandList* list );
