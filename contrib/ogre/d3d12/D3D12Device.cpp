#include <contrib/ogre/d3d12/D3D12Device.h>

#include <algorithm>
#include <span>

#include <contrib/ogre/d3d12/D3D12CrashDump.h>
#include <contrib/ogre/d3d12/D3D12Result.h>
#include <contrib/ogre/d3d12/D3D12Settings.h>
#include <contrib/ogre/render/Adapters.h>
#include <vorl/base/StringFormat.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Ogre
{
namespace
{

constexpr D3D_FEATURE_LEVEL cFeatureLevel = D3D_FEATURE_LEVEL_11_0;

constexpr unsigned cAftermathFeatures =
    GFSDK_Aftermath_FeatureFlags_EnableMarkers | GFSDK_Aftermath_FeatureFlags_EnableResourceTracking |
    GFSDK_Aftermath_FeatureFlags_GenerateShaderDebugInfo | GFSDK_Aftermath_FeatureFlags_CallStackCapturing;

bool isDebugLayerWanted()
{
    return g_d3d12DebugLayer.Get() || g_d3d12GpuValidation.Get();
}

bool supportsDirect3D12( IDXGIAdapter1& adapter )
{
    return SUCCEEDED( D3D12CreateDevice( &adapter, cFeatureLevel, __uuidof( ID3D12Device ), nullptr ) );
}

/// From worst to best.
enum class Desktop
{
    None,
    Secondary,
    Primary
};

Desktop findDesktop( IDXGIAdapter1& adapter )
{
    Desktop found = Desktop::None;
    ComPtr<IDXGIOutput> output;
    for ( UINT index = 0; SUCCEEDED( adapter.EnumOutputs( index, &output ) ); ++index )
    {
        DXGI_OUTPUT_DESC description;
        Win32::MONITORINFOEXW monitor;
        if ( FAILED( output->GetDesc( &description ) ) || !description.AttachedToDesktop )
            continue;
        if ( Win32::GetMonitorInfoW( description.Monitor, &monitor ) &&
             monitor.dwFlags & Win32::MONITORINFOF_PRIMARY )
            return Desktop::Primary;
        found = Desktop::Secondary;
    }
    return found;
}

/// Switches crash dumps off unless Aftermath has answered with success.
bool checkAftermath( GFSDK_Aftermath_Result result )
{
    if ( result == GFSDK_Aftermath_Result_Success )
        return true;
    g_d3d12GpuDump.SetValue( false );
    Vorl::Assert( Vorl::Message( "Error : GFSDK_Aftermatch result: ", result ) );
    return false;
}

/// What a device answers about a feature that came with the version `Interface`; zeros when it does not.
template<class Interface, class Answer>
Answer askFor( ID3D12Device& device, D3D12_FEATURE feature )
{
    ComPtr<Interface> newer;
    Answer answer{};
    const bool known = SUCCEEDED( device.QueryInterface( IID_PPV_ARGS( &newer ) ) ) &&
                       SUCCEEDED( newer->CheckFeatureSupport( feature, &answer, sizeof( answer ) ) );
    return known ? answer : Answer{};
}

} // namespace

ComPtr<IDXGIFactory2> createDXGIFactory()
{
    ComPtr<IDXGIFactory2> factory;
    if ( SUCCEEDED( CreateDXGIFactory2(
             isDebugLayerWanted() ? DXGI_CREATE_FACTORY_DEBUG : 0, IID_PPV_ARGS( &factory ) ) ) )
        return factory;
    checkHResult( CreateDXGIFactory2( 0, IID_PPV_ARGS( &factory ) ) );
    g_d3d12DebugLayer.SetValue( false );
    g_d3d12GpuValidation.SetValue( false );
    return factory;
}

ComPtr<IDXGIAdapter1> findAdapter( IDXGIFactory2& factory, std::uint32_t index, const String& name )
{
    ComPtr<IDXGIAdapter1> adapter = name.empty() ? nullptr : findNamedAdapter( factory, index, name );
    return adapter && supportsDirect3D12( *adapter.Get() ) ? adapter : nullptr;
}

ComPtr<IDXGIAdapter1> chooseAdapter( IDXGIFactory2& factory )
{
    ComPtr<IDXGIAdapter1> best;
    std::pair<Desktop, SIZE_T> bestRank{};
    for ( std::uint32_t index = 0; const ComPtr<IDXGIAdapter1> adapter = enumerateAdapter( factory, index );
          ++index )
    {
        DXGI_ADAPTER_DESC1 description;
        if ( FAILED( adapter->GetDesc1( &description ) ) || description.Flags & DXGI_ADAPTER_FLAG_SOFTWARE )
            continue;
        const std::pair rank( findDesktop( *adapter.Get() ), description.DedicatedVideoMemory );
        if ( rank.first != Desktop::None && rank > bestRank && supportsDirect3D12( *adapter.Get() ) )
        {
            best = adapter;
            bestRank = rank;
        }
    }
    return best;
}

D3D12Device::D3D12Device( ComPtr<IDXGIFactory2> factory, ComPtr<IDXGIAdapter1> adapter )
    : m_factory( std::move( factory ) )
    , m_adapter( std::move( adapter ) )
{
    if ( !m_adapter )
        VORL_ABORT( "No graphics card with Direct3D 12 and a display was found" );
    if ( DXGI_ADAPTER_DESC description; SUCCEEDED( m_adapter->GetDesc( &description ) ) )
    {
        m_vendor = getVendor( description.VendorId );
        m_pciDeviceId = description.DeviceId;
    }

    enableDebugging();
    const auto& aftermath = D3D12::GetVendorLibraries().aftermath;
    if ( m_vendor == GPU_NVIDIA && g_d3d12GpuDump.Get() )
        m_crashDumps = checkAftermath(
            aftermath ? aftermath->GFSDK_Aftermath_EnableGpuCrashDumps( GFSDK_Aftermath_Version_API,
                            GFSDK_Aftermath_GpuCrashDumpWatchedApiFlags_DX, 0, onGpuCrashDump )
                      : GFSDK_Aftermath_Result_Fail );
    if ( m_vendor == GPU_AMD && !isDebugLayerWanted() && !g_d3d12GpuDump.Get() )
        createThroughAgs();
    if ( const HRESULT result =
             m_device ? S_OK : D3D12CreateDevice( m_adapter.Get(), cFeatureLevel, IID_PPV_ARGS( &m_device ) );
         FAILED( result ) )
        VORL_ABORT( Vorl::StringFormat(
            "The graphics card refuses a Direct3D 12 device with HRESULT of 0x%08X", unsigned( result ) )
                        .c_str() );

    if ( isDebugLayerWanted() )
        filterMessages();
    if ( isDebugLayerWanted() || ( g_d3d12GpuDump.Get() && m_vendor != GPU_NVIDIA ) )
        g_d3d12DebugDevice = m_device.Get();
    if ( m_crashDumps )
        checkAftermath( aftermath->GFSDK_Aftermath_DX12_Initialize(
            GFSDK_Aftermath_Version_API, cAftermathFeatures, m_device.Get() ) );
}

D3D12Device::~D3D12Device()
{
    if ( m_crashDumps )
        D3D12::GetVendorLibraries().aftermath->GFSDK_Aftermath_DisableGpuCrashDumps();
    if ( m_agsContext )
        D3D12::GetVendorLibraries().ags->agsDeInitialize( m_agsContext );
    g_d3d12DebugDevice = nullptr;
}

void D3D12Device::enableDebugging() const
{
    if ( ComPtr<ID3D12Debug> debug;
         isDebugLayerWanted() && SUCCEEDED( D3D12GetDebugInterface( IID_PPV_ARGS( &debug ) ) ) )
    {
        debug->EnableDebugLayer();
        if ( ComPtr<ID3D12Debug1> validation;
             g_d3d12GpuValidation.Get() && SUCCEEDED( debug.As( &validation ) ) )
            validation->SetEnableGPUBasedValidation( TRUE );
    }
    if ( ComPtr<ID3D12DeviceRemovedExtendedDataSettings> settings;
         g_d3d12GpuDump.Get() && m_vendor != GPU_NVIDIA &&
         SUCCEEDED( D3D12GetDebugInterface( IID_PPV_ARGS( &settings ) ) ) )
    {
        settings->SetAutoBreadcrumbsEnablement( D3D12_DRED_ENABLEMENT_FORCED_ON );
        settings->SetPageFaultEnablement( D3D12_DRED_ENABLEMENT_FORCED_ON );
    }
}

void D3D12Device::createThroughAgs()
{
    const auto& ags = D3D12::GetVendorLibraries().ags;
    AGSContext* context = nullptr;
    if ( !ags || ags->agsInitialize( AGS_MAKE_VERSION( 6, 0, 0 ), &context, &m_agsGpuInfo ) != AGS_SUCCESS )
        return;
    const AGSDX12DeviceCreationParams creation{ m_adapter.Get(), __uuidof( ID3D12Device2 ), cFeatureLevel };
    const AGSDX12ExtensionParams extensions{ .pAppName = L"Duskharrow",
        .pEngineName = L"Pallerin",
        .appVersion = 1,
        .engineVersion = 2,
        .uavSlot = 42 };
    AGSDX12ReturnedParams returned;
    if ( ags->agsDriverExtensionsDX12_CreateDevice( context, &creation, &extensions, &returned ) !=
         AGS_SUCCESS )
        return ags->agsDeInitialize( context );
    m_agsContext = context;
    returned.pDevice->QueryInterface( IID_PPV_ARGS( &m_device ) );
    returned.pDevice->Release();
}

void D3D12Device::filterMessages() const
{
    ComPtr<ID3D12InfoQueue> queue;
    if ( FAILED( m_device.As( &queue ) ) )
        return;
    for ( const auto severity :
        { D3D12_MESSAGE_SEVERITY_CORRUPTION, D3D12_MESSAGE_SEVERITY_ERROR, D3D12_MESSAGE_SEVERITY_WARNING } )
        queue->SetBreakOnSeverity( severity, TRUE );

    D3D12_MESSAGE_SEVERITY severity = D3D12_MESSAGE_SEVERITY_INFO;
    D3D12_MESSAGE_ID ids[] = { D3D12_MESSAGE_ID_CLEARRENDERTARGETVIEW_MISMATCHINGCLEARVALUE,
        D3D12_MESSAGE_ID_MAP_INVALID_NULLRANGE, D3D12_MESSAGE_ID_UNMAP_INVALID_NULLRANGE };
    D3D12_INFO_QUEUE_FILTER filter{ .DenyList = { .NumSeverities = 1,
                                        .pSeverityList = &severity,
                                        .NumIDs = UINT( std::size( ids ) ),
                                        .pIDList = ids } };
    checkHResult( queue->PushStorageFilter( &filter ) );
}

bool D3D12Device::supportsShaderModel63() const
{
    // A system refuses the question about a model that it has never heard of.
    for ( int model = D3D_SHADER_MODEL_6_6; model >= D3D_SHADER_MODEL_6_0; --model )
    {
        D3D12_FEATURE_DATA_SHADER_MODEL answer{ D3D_SHADER_MODEL( model ) };
        const HRESULT result =
            m_device->CheckFeatureSupport( D3D12_FEATURE_SHADER_MODEL, &answer, sizeof( answer ) );
        if ( result != E_INVALIDARG )
            return SUCCEEDED( result ) && answer.HighestShaderModel >= D3D_SHADER_MODEL_6_3;
    }
    return false;
}

bool D3D12Device::isVega() const
{
    const auto isOurVega = [this]( const AGSDeviceInfo& card )
    { return UINT( card.deviceId ) == m_pciDeviceId && card.asicFamily == AGSDeviceInfo::AsicFamily_Vega; };
    return m_agsContext &&
           std::ranges::any_of(
               std::span( m_agsGpuInfo.devices, std::size_t( m_agsGpuInfo.numDevices ) ), isOurVega );
}

void D3D12Device::fillCapabilities( RenderCapabilities& capabilities ) const
{
    describeAdapter( getAdapter(), capabilities );
    capabilities.constantBufferOffsets = capabilities.unorderedAccessBufferOffsets = true;

    const auto general =
        askFor<ID3D12Device5, D3D12_FEATURE_DATA_D3D12_OPTIONS>( get(), D3D12_FEATURE_D3D12_OPTIONS );
    const auto rays =
        askFor<ID3D12Device5, D3D12_FEATURE_DATA_D3D12_OPTIONS5>( get(), D3D12_FEATURE_D3D12_OPTIONS5 );
    const auto rates =
        askFor<ID3D12Device6, D3D12_FEATURE_DATA_D3D12_OPTIONS6>( get(), D3D12_FEATURE_D3D12_OPTIONS6 );
    capabilities.shaderModel63 = supportsShaderModel63();
    capabilities.rayTracing =
        capabilities.shaderModel63 && rays.RaytracingTier != D3D12_RAYTRACING_TIER_NOT_SUPPORTED;
    capabilities.variableRateShading = rates.VariableShadingRateTier == D3D12_VARIABLE_SHADING_RATE_TIER_2;
    capabilities.shadingRateTileSize =
        std::uint16_t( capabilities.variableRateShading ? rates.ShadingRateImageTileSize : 0 );
    capabilities.minPrecision16 =
        general.MinPrecisionSupport & D3D12_SHADER_MIN_PRECISION_SUPPORT_16_BIT && !isVega();

    ComPtr<IDXGIFactory5> factory;
    BOOL tearing = FALSE;
    capabilities.tearing = SUCCEEDED( m_factory.As( &factory ) ) &&
                           SUCCEEDED( factory->CheckFeatureSupport(
                               DXGI_FEATURE_PRESENT_ALLOW_TEARING, &tearing, sizeof( tearing ) ) ) &&
                           tearing;
}

} // namespace Ogre
