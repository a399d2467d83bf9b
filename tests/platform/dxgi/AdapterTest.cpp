#include <gtest/gtest.h>

#include <platform/dxgi/Dxgi.h>
#include <platform/gpu/Machine.h>
#include <platform/win32/Host.h>

using namespace Win32;

TEST( Adapters, LeadToTheirMonitorsAndModes )
{
    Gpu::Machine& machine = Gpu::GetMachine();
    machine.Reset();
    GetHost().Reset();
    GetHost().monitors[0].friendlyName.reset();
    GetHost().monitors.push_back( { L"second", L"Wide One", { 1920, 0, 4480, 1440 }, 144, false } );
    Gpu::Card& large = machine.cards.emplace_back();
    large.dedicatedMemory *= 2;
    large.outputs = { { .monitor = 1, .modes = { { 2560, 1440 }, { 1280, 720, 60, true } } } };

    ComPtr<IDXGIFactory6> factory;
    ASSERT_EQ( CreateDXGIFactory1( IID_PPV_ARGS( &factory ) ), S_OK );
    ComPtr<IDXGIAdapter1> adapter;
    EXPECT_EQ( factory->EnumAdapters1( 2, &adapter ), DXGI_ERROR_NOT_FOUND );
    ASSERT_EQ( factory->EnumAdapterByGpuPreference(
                   0, DXGI_GPU_PREFERENCE_HIGH_PERFORMANCE, IID_PPV_ARGS( &adapter ) ),
        S_OK );
    ComPtr<IDXGIOutput> output;
    ASSERT_EQ( adapter->EnumOutputs( 0, &output ), S_OK );

    UINT count = 0;
    DXGI_MODE_DESC mode;
    output->GetDisplayModeList( DXGI_FORMAT_R8G8B8A8_UNORM, 0, &count, nullptr );
    EXPECT_EQ( count, 1u );
    EXPECT_EQ(
        output->GetDisplayModeList( DXGI_FORMAT_R8G8B8A8_UNORM, DXGI_ENUM_MODES_SCALING, &count, &mode ),
        DXGI_ERROR_MORE_DATA );

    DXGI_OUTPUT_DESC description;
    output->GetDesc( &description );
    MONITORINFOEXW monitor;
    DEVMODEW settings;
    ASSERT_TRUE( GetMonitorInfoW( description.Monitor, &monitor ) );
    ASSERT_TRUE( EnumDisplaySettingsW( monitor.szDevice, ENUM_CURRENT_SETTINGS, &settings ) );
    EXPECT_EQ( std::tuple( monitor.dwFlags, settings.dmPelsWidth, settings.dmDisplayFrequency ),
        std::tuple( 0u, 2560u, 144u ) );

    // Only the second monitor has a path.
    unsigned paths = 1, modes = 1;
    DISPLAYCONFIG_PATH_INFO path;
    DISPLAYCONFIG_MODE_INFO pathMode;
    ASSERT_EQ( QueryDisplayConfig( QDC_ONLY_ACTIVE_PATHS, &paths, &path, &modes, &pathMode ), ERROR_SUCCESS );
    DISPLAYCONFIG_TARGET_DEVICE_NAME target;
    target.header.id = path.targetInfo.id;
    DisplayConfigGetDeviceInfo( &target.header );
    EXPECT_STREQ( target.monitorFriendlyDeviceName, L"Wide One" );
}
