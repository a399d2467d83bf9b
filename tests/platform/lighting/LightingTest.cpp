#include <gtest/gtest.h>

#include <platform/lighting/Host.h>

using namespace Lighting;

TEST( Lighting, TheLibraryTakesColoursOnceItIsStarted )
{
    Host& host = GetHost();
    host.Reset();
    EXPECT_EQ( LoadLibraryA( "RzChromaSDK64.dll" ), nullptr );

    host.chroma.installed = true;
    const HMODULE library = LoadLibraryA( "RzChromaSDK64.dll" );
    const auto send =
        reinterpret_cast<ChromaCreateEffect>( GetProcAddress( library, "CreateHeadsetEffect" ) );
    const std::vector<std::uint32_t> colors{ 1, 2, 3, 4, 5 };
    EXPECT_NE( send( 4, colors.data(), nullptr ), 0 );
    EXPECT_EQ( reinterpret_cast<ChromaControl>( GetProcAddress( library, "Init" ) )(), 0 );
    EXPECT_EQ( send( 4, colors.data(), nullptr ), 0 );
    EXPECT_EQ( host.chroma.devices["CreateHeadsetEffect"].colors, colors );
}

TEST( Lighting, TheServiceShowsColoursWhenTheyAreApplied )
{
    Host& host = GetHost();
    host.Reset();
    EXPECT_EQ( CreateAuraService(), nullptr );

    host.aura = { .installed = true, .devices = { { cAuraKeyboard, 2, true } } };
    const AuraColors& shown = host.aura.devices[0].shown;
    auto device = CreateAuraService()->Enumerate( 0 )->GetItem( 0 );
    device->GetLights()->GetItem( 1 )->SetColor( 0xFF );
    device->QueryKeyboard()->GetKeyLight( 0x1E )->SetColor( 0xFF00 );

    host.failing = { "Apply" };
    EXPECT_THROW( device->Apply(), AuraError );
    EXPECT_TRUE( shown.lights.empty() );

    host.failing = {};
    device->Apply();
    EXPECT_EQ( shown.lights, ( AuraColors::Table{ { 1, 0xFF } } ) );
    EXPECT_EQ( shown.keys, ( AuraColors::Table{ { 0x1E, 0xFF00 } } ) );
    device.reset();
    EXPECT_EQ( host.auraObjects, 0 );
}
