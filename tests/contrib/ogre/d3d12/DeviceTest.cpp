#include <filesystem>

#include <contrib/ogre/d3d12/D3D12RenderSystem.h>
#include <contrib/ogre/d3d12/D3D12Settings.h>
#include <support/RenderRig.h>
#include <vorl/application/CrashHandler.h>
#include <vorl/application/WindowWin32.h>
#include <vorl/io/Path.h>

using namespace Ogre;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace
{

constexpr unsigned cAmd = 0x1002;
constexpr unsigned cNvidia = 0x10DE;

struct D3D12Devices
    : testing::Test
    , RenderRig
{
    ~D3D12Devices() override
    {
        Stop();
        vendors = {};
        for ( auto* setting : { &g_d3d12DebugLayer, &g_d3d12GpuValidation, &g_d3d12GpuDump } )
            setting->ResetToDefault();
    }

    RenderCapabilities Restart( const RenderBackend::ConfigOptions& options = {} )
    {
        Stop();
        backend = RenderBackend::create( "dx12" );
        for ( const auto& [name, value] : options )
            backend->setConfigOption( name, value );
        backend->initialise();
        return backend->getCapabilities();
    }

    D3D12::VendorLibraries& vendors = D3D12::GetVendorLibraries();
};

} // namespace

TEST_F( D3D12Devices, TheCardOfThePrimaryMonitorWinsUnlessAnotherIsNamed )
{
    Win32::GetHost().monitors.push_back( { .deviceName = L"second", .primary = false } );
    Gpu::Card& large = machine.cards.emplace_back();
    large.name = L"Large";
    large.dedicatedMemory *= 2;
    large.outputs[0].monitor = 1;

    EXPECT_EQ( Restart().deviceName, "Software GPU" );
    EXPECT_EQ( Restart( { { "adapter_name", "Large" }, { "adapter_index", "0" } } ).deviceName, "Large" );
    EXPECT_EQ(
        Restart( { { "adapter_name", "large" }, { "adapter_index", "0" } } ).deviceName, "Software GPU" );
    machine.Withhold( "IDXGIFactory6" );
    EXPECT_EQ( Restart( { { "adapter_name", "Large" }, { "adapter_index", "1" } } ).deviceName, "Large" );
    large.outputs[0].monitor = 0;
    EXPECT_EQ( Restart().deviceName, "Large" );
    large.direct3D12 = false;
    EXPECT_EQ(
        Restart( { { "adapter_name", "Large" }, { "adapter_index", "1" } } ).deviceName, "Software GPU" );
}

TEST_F( D3D12Devices, NoUsableCardGivesOneClearLine )
{
    card.software = true;
    machine.cards.emplace_back().direct3D12 = false;
    machine.cards.emplace_back().outputs[0].attached = false;
    reports.TakeLines();
    EXPECT_THAT( [&] { Restart(); },
        ThrowsMessage<AbortReported>( "No graphics card with Direct3D 12 and a display was found" ) );
    EXPECT_EQ( RenderBackend::getActive(), nullptr );
}

TEST_F( D3D12Devices, CapabilitiesFollowTheCard )
{
    RenderCapabilities all = Restart();
    EXPECT_TRUE(
        all.shaderModel63 && all.rayTracing && all.variableRateShading && all.minPrecision16 && all.tearing );
    EXPECT_EQ( all.shadingRateTileSize, 16 );

    card.shaderModel = 0x62; // which takes the rays along
    card.shadingRateTileSize = 0;
    card.rootSignatureVersion = 1;
    card.minPrecision16 = machine.tearing = false;
    all = Restart();
    EXPECT_FALSE(
        all.shaderModel63 || all.rayTracing || all.variableRateShading || all.minPrecision16 || all.tearing );
    EXPECT_FALSE( backend->getAccelerationStructureManager().isRayTracingSupported() );
    EXPECT_NE(
        AddComputeState( "RWStructuredBuffer<uint> b; [numthreads( 1, 1, 1 )] void main() { b[0] = 1; }" ),
        nullptr );
}

TEST_F( D3D12Devices, ADebugLayerThatIsNotInstalledIsSwitchedOff )
{
    g_d3d12GpuValidation.SetValue( true );
    Restart();
    EXPECT_TRUE( machine.debugLayer && machine.gpuValidation );
    machine.debugLayerInstalled = false;
    Restart();
    EXPECT_FALSE( g_d3d12GpuValidation.Get() );
}

TEST_F( D3D12Devices, AgsMakesTheDeviceUnlessItIsDebugged )
{
    static const AGSDeviceInfo vega{ AGSDeviceInfo::AsicFamily_Vega, 1 };
    std::string calls;
    AGSReturnCode creation = AGS_SUCCESS;
    vendors.ags = { [&]( int, AGSContext** context, AGSGPUInfo* info )
        {
            *context = reinterpret_cast<AGSContext*>( this );
            *info = { .numDevices = 1, .devices = &vega };
            return calls += "in ", AGS_SUCCESS;
        },
        [&]( AGSContext*, const AGSDX12DeviceCreationParams* wanted, const AGSDX12ExtensionParams*,
            AGSDX12ReturnedParams* made )
        {
            if ( creation == AGS_SUCCESS )
                D3D12CreateDevice( wanted->pAdapter, wanted->FeatureLevel, IID_PPV_ARGS( &made->pDevice ) );
            return creation;
        },
        [&]( AGSContext* ) { calls += "out "; } };
    card.vendorId = cAmd;

    EXPECT_FALSE( Restart().minPrecision16 );
    EXPECT_EQ( calls, "in " );
    creation = AGS_FAILURE;
    EXPECT_TRUE( Restart().minPrecision16 );
    g_d3d12DebugLayer.SetValue( true );
    Restart();
    EXPECT_EQ( calls, "in out in out " );
}

TEST_F( D3D12Devices, WithoutAftermathDumpsAreSwitchedOff )
{
    card.vendorId = cNvidia;
    g_d3d12GpuDump.SetValue( true );
    Restart();
    EXPECT_FALSE( g_d3d12GpuDump.Get() );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( "Error : GFSDK_Aftermatch result: 3134193664" ) );
}

TEST_F( D3D12Devices, AftermathsDumpLiesBesideTheCrashReport )
{
    PFN_GFSDK_Aftermath_GpuCrashDumpCb onCrash = nullptr;
    vendors.aftermath = { [&]( unsigned, unsigned, unsigned, auto callback )
        { return onCrash = callback, GFSDK_Aftermath_Result_Success; },
        []( unsigned, unsigned, ID3D12Device* ) { return GFSDK_Aftermath_Result_Success; },
        [&] { onCrash = nullptr; } };
    card.vendorId = cNvidia;
    g_d3d12GpuDump.SetValue( true );
    Restart();
    const Vorl::WindowWin32 window;
    const Vorl::CrashHandler handler( "test", window );
    onCrash( "dump", 4, nullptr );

    std::filesystem::path path = Vorl::ToSystemPath( handler.GetReportPath() ).c_str();
    EXPECT_FALSE( exists( path ) );
    EXPECT_EQ( file_size( path.replace_extension( "nv-gpudmp" ) ), 4u );
    std::filesystem::remove( path );
    Stop();
    EXPECT_EQ( onCrash, nullptr );
}

TEST_F( D3D12Devices, ALostCardGivesOneClearLineAfterItsLastSteps )
{
    card.crash = { { { L"", L"scene", { 0, 3, 41, 4 }, 3 } }, 0xBAD0, {}, { { 26, L"reed" }, { 19, L"" } } };
    g_d3d12GpuDump.SetValue( true );
    Start( "dx12" );
    Submit( []( RenderContext& ) {} );
    machine.Lose( card );
    reports.TakeLines();
    EXPECT_THAT( [&] { backend->beginFrame(); },
        ThrowsMessage<AbortReported>( "ERROR: D3D12 failure with HRESULT of 0x887A0006" ) );
    EXPECT_THAT( reports.TakeLines(),
        ElementsAre( HasSubstr( "command queue : unknown " ),
            testing::AllOf( HasSubstr( "command list : scene " ), HasSubstr( " (3/4)" ) ), "command history",
            "SETMARKER", "DRAWINSTANCED", "EXECUTEEXTENSIONCOMMAND", "page fault virtual address : bad0",
            "allocated objects", "freed objects", "alloc type UNKNOWN name: reed",
            "alloc type COMMAND_QUEUE name: unknown" ) );
}

TEST_F( D3D12Devices, EventsReachTheMarkersThatAreThere )
{
    std::string calls;
    vendors.amdMarkers = { [&]( auto*, const char* text ) { calls += std::string( "push " ) + text; },
        [&]( auto* ) { calls += " pop"; } };
    vendors.pix = {
        [&]( auto*, UINT64, const char* ) { calls += " begin"; }, [&]( auto* ) { calls += " end"; } };
    Start( "dx12" );
    Submit( []( RenderContext& context ) { context.beginEvent( "sky" ), context.endEvent(); } );
    EXPECT_EQ( calls, "push sky begin pop end" );
}
