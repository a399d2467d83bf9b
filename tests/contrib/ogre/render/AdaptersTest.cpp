#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <platform/gpu/Machine.h>
#include <platform/win32/Host.h>

#include <contrib/ogre/render/Adapters.h>

using namespace Ogre;
using namespace testing;

namespace
{

using Resolution = Vorl::DisplayDeviceInfo::Resolution;

struct Adapters : Test
{
    Adapters() { CreateDXGIFactory1( IID_PPV_ARGS( &factory ) ); }

    ~Adapters() override
    {
        machine.Reset();
        host.Reset();
    }

    void AddOutput( std::vector<Gpu::Mode> modes, std::optional<std::wstring> monitorName = L"Second" )
    {
        host.monitors.push_back( { L"DISPLAY" + std::to_wstring( host.monitors.size() + 1 ), monitorName,
            { 1920, 0, 3200, 720 }, 60, false } );
        machine.cards[0].outputs.push_back( { host.monitors.size() - 1, true, std::move( modes ) } );
    }

    Gpu::Machine& machine = Gpu::GetMachine();
    Win32::Host& host = Win32::GetHost();
    ComPtr<IDXGIFactory1> factory;
};

} // namespace

TEST_F( Adapters, ListTheDisplaysThatHaveUsableModes )
{
    machine.cards[0].vendorId = 0x1022;
    AddOutput( { { 640, 480 }, { 800, 600 } } );
    AddOutput( { { 800, 600 }, { 1280, 720, 60, true }, { 1280, 720, 75, true }, { 960, 720, 60, true } },
        std::nullopt );
    std::vector<Gpu::Mode> many;
    for ( unsigned index = 0; index < 600; ++index )
        many.push_back( { 1024 + index, 768 } );
    AddOutput( many );

    RenderCapabilities capabilities;
    describeAdapter( *enumerateAdapter( *factory.Get(), 0 ).Get(), capabilities );
    EXPECT_EQ( capabilities.vendor, GPU_AMD );
    ASSERT_EQ( capabilities.displays.size(), 3u );
    const Vorl::DisplayDeviceInfo& first = capabilities.displays[0];
    EXPECT_THAT( first.resolutions, ElementsAre( Resolution{ 1920, 1080 }, Resolution{ 1280, 720 } ) );
    EXPECT_EQ( first.currentResolution, ( Resolution{ 1920, 1080 } ) );
    EXPECT_EQ( first.monitorName, "Plain Monitor" );
    EXPECT_TRUE( first.primary );
    EXPECT_THAT( capabilities.displays[1].resolutions,
        ElementsAre( Resolution{ 1280, 720 }, Resolution{ 960, 720 } ) );
    EXPECT_EQ( capabilities.displays[1].monitorName, "" );
    EXPECT_EQ( capabilities.displays[2].resolutions.size(), 600u );
}

TEST_F( Adapters, AreFoundOnlyByTheirExactNameAndPlace )
{
    machine.cards.emplace_back().name = L"Fast";
    machine.cards[1].dedicatedMemory *= 2;
    machine.cards[0].software = true;
    EXPECT_TRUE( findNamedAdapter( *factory.Get(), 0, "Fast" ) );
    EXPECT_FALSE( findNamedAdapter( *factory.Get(), 0, "fast" ) );
    EXPECT_FALSE( findNamedAdapter( *factory.Get(), 1, "Software GPU" ) );
    EXPECT_FALSE( findNamedAdapter( *factory.Get(), 2, "" ) );
    machine.Withhold( "IDXGIFactory6" );
    EXPECT_TRUE( findNamedAdapter( *factory.Get(), 1, "Fast" ) );
}

TEST_F( Adapters, TakeTheLastOutputThatFitsOrElseTheFirst )
{
    AddOutput( {} );
    AddOutput( {} );
    const auto find = [&]( const char* preferred )
    {
        DXGI_OUTPUT_DESC description;
        findOutput( *enumerateAdapter( *factory.Get(), 0 ).Get(), preferred )->GetDesc( &description );
        return std::wstring( description.DeviceName ).back();
    };
    EXPECT_EQ( find( "" ), L'1' );
    EXPECT_EQ( find( "Y2" ), L'2' );
    EXPECT_EQ( find( "DISPLAY" ), L'3' );
    EXPECT_EQ( find( "none" ), L'1' );
}
