#include <contrib/ogre/render/Adapters.h>

#include <algorithm>
#include <optional>

#include <platform/com/WideText.h>

namespace Ogre
{

using namespace Win32;

namespace
{

using Resolution = Vorl::DisplayDeviceInfo::Resolution;

constexpr DXGI_FORMAT cDisplayFormat = DXGI_FORMAT_R8G8B8A8_UNORM;
/// A mode is offered when it reaches one of the two.
constexpr Resolution cSmallest{ 1024, 720 };

constexpr std::pair<std::uint32_t, GPUVendor> cVendors[] = { { 0x1002, GPU_AMD }, { 0x1022, GPU_AMD },
    { 0x10DE, GPU_NVIDIA }, { 0x163C, GPU_INTEL }, { 0x8086, GPU_INTEL }, { 0x8087, GPU_INTEL } };

std::string getMonitorName( std::wstring_view deviceName )
{
    unsigned pathCount = 0;
    unsigned modeCount = 0;
    if ( GetDisplayConfigBufferSizes( QDC_ONLY_ACTIVE_PATHS, &pathCount, &modeCount ) != ERROR_SUCCESS )
        return {};
    std::vector<DISPLAYCONFIG_PATH_INFO> paths( pathCount );
    std::vector<DISPLAYCONFIG_MODE_INFO> modes( modeCount );
    if ( QueryDisplayConfig( QDC_ONLY_ACTIVE_PATHS, &pathCount, paths.data(), &modeCount, modes.data() ) !=
         ERROR_SUCCESS )
        return {};
    paths.resize( pathCount );

    const auto ask = []( auto& question, const DISPLAYCONFIG_PATH_INFO::End& end )
    {
        question.header.adapterId = end.adapterId;
        question.header.id = end.id;
        return DisplayConfigGetDeviceInfo( &question.header ) == ERROR_SUCCESS;
    };
    for ( const DISPLAYCONFIG_PATH_INFO& path : paths )
    {
        DISPLAYCONFIG_SOURCE_DEVICE_NAME source;
        DISPLAYCONFIG_TARGET_DEVICE_NAME target;
        if ( ask( source, path.sourceInfo ) && source.viewGdiDeviceName == deviceName &&
             ask( target, path.targetInfo ) )
            return Com::ToUtf8( target.monitorFriendlyDeviceName );
    }
    return {};
}

std::vector<Resolution> getResolutions( IDXGIOutput& output, UINT flags )
{
    UINT count = 0;
    if ( FAILED( output.GetDisplayModeList( cDisplayFormat, flags, &count, nullptr ) ) )
        return {};
    std::vector<DXGI_MODE_DESC> modes( count );
    if ( FAILED( output.GetDisplayModeList( cDisplayFormat, flags, &count, modes.data() ) ) )
        return {};
    modes.resize( count );

    std::vector<Resolution> resolutions;
    for ( const DXGI_MODE_DESC& mode : modes )
        if ( mode.Width >= cSmallest.width || mode.Height >= cSmallest.height )
            resolutions.push_back( { mode.Width, mode.Height } );
    std::ranges::sort( resolutions, std::greater() );
    resolutions.erase( std::ranges::unique( resolutions ).begin(), resolutions.end() );
    return resolutions;
}

std::optional<Vorl::DisplayDeviceInfo> describeDisplay( IDXGIOutput& output )
{
    DXGI_OUTPUT_DESC description;
    MONITORINFOEXW monitor;
    DEVMODEW settings;
    if ( FAILED( output.GetDesc( &description ) ) || !description.AttachedToDesktop ||
         !GetMonitorInfoW( description.Monitor, &monitor ) ||
         !EnumDisplaySettingsW( monitor.szDevice, ENUM_CURRENT_SETTINGS, &settings ) )
        return std::nullopt;

    std::vector<Resolution> resolutions = getResolutions( output, 0 );
    if ( resolutions.empty() )
        resolutions = getResolutions( output, DXGI_ENUM_MODES_SCALING );
    if ( resolutions.empty() )
        return std::nullopt;

    // Frequencies of 0 and 1 stand for whatever the hardware does.
    const DXGI_MODE_DESC current{ settings.dmPelsWidth, settings.dmPelsHeight,
        settings.dmDisplayFrequency > 1 ? DXGI_RATIONAL{ settings.dmDisplayFrequency, 1 } : DXGI_RATIONAL{},
        cDisplayFormat };
    DXGI_MODE_DESC closest = current;
    output.FindClosestMatchingMode( &current, &closest, nullptr );
    return Vorl::DisplayDeviceInfo{ std::move( resolutions ), { closest.Width, closest.Height },
        Com::ToUtf8( description.DeviceName ), getMonitorName( monitor.szDevice ),
        ( monitor.dwFlags & MONITORINFOF_PRIMARY ) != 0 };
}

} // namespace

ComPtr<IDXGIAdapter1> enumerateAdapter( IDXGIFactory1& factory, std::uint32_t index )
{
    ComPtr<IDXGIAdapter1> adapter;
    if ( ComPtr<IDXGIFactory6> sorting; SUCCEEDED( factory.QueryInterface( IID_PPV_ARGS( &sorting ) ) ) )
        sorting->EnumAdapterByGpuPreference(
            index, DXGI_GPU_PREFERENCE_HIGH_PERFORMANCE, IID_PPV_ARGS( &adapter ) );
    else
        factory.EnumAdapters1( index, &adapter );
    return adapter;
}

ComPtr<IDXGIAdapter1> findNamedAdapter( IDXGIFactory1& factory, std::uint32_t index, const String& name )
{
    const ComPtr<IDXGIAdapter1> adapter = enumerateAdapter( factory, index );
    DXGI_ADAPTER_DESC1 description;
    const bool fits = adapter && SUCCEEDED( adapter->GetDesc1( &description ) ) &&
                      !( description.Flags & DXGI_ADAPTER_FLAG_SOFTWARE ) &&
                      ( name.empty() || name == Com::ToUtf8( description.Description ) );
    return fits ? adapter : nullptr;
}

GPUVendor getVendor( std::uint32_t pciVendorId )
{
    for ( const auto& [id, vendor] : cVendors )
        if ( id == pciVendorId )
            return vendor;
    return GPU_UNKNOWN;
}

void describeAdapter( IDXGIAdapter& adapter, RenderCapabilities& capabilities )
{
    if ( DXGI_ADAPTER_DESC description; SUCCEEDED( adapter.GetDesc( &description ) ) )
    {
        capabilities.deviceName = Com::ToUtf8( description.Description );
        capabilities.vendor = getVendor( description.VendorId );
        capabilities.dedicatedVideoMemory = description.DedicatedVideoMemory;
    }
    capabilities.displays.clear();
    ComPtr<IDXGIOutput> output;
    for ( UINT index = 0; SUCCEEDED( adapter.EnumOutputs( index, &output ) ); ++index )
        if ( auto display = describeDisplay( *output.Get() ) )
            capabilities.displays.push_back( std::move( *display ) );
}

ComPtr<IDXGIOutput> findOutput( IDXGIAdapter& adapter, const String& preferred )
{
    ComPtr<IDXGIOutput> found;
    ComPtr<IDXGIOutput> output;
    DXGI_OUTPUT_DESC description;
    for ( UINT index = 0; SUCCEEDED( adapter.EnumOutputs( index, &output ) ); ++index )
        if ( !found || ( !preferred.empty() && SUCCEEDED( output->GetDesc( &description ) ) &&
                           Com::ToUtf8( description.DeviceName ).find( preferred ) != String::npos ) )
            found = output;
    return found;
}

DXGI_FORMAT chooseDepthFormat( GPUVendor vendor, bool withStencil )
{
    if ( !withStencil )
        return DXGI_FORMAT_D32_FLOAT;
    return vendor == GPU_AMD ? DXGI_FORMAT_D32_FLOAT_S8X24_UINT : DXGI_FORMAT_D24_UNORM_S8_UINT;
}

} // namespace Ogre
