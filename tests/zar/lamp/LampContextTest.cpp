#include <vorl/lamp/LampContext.h>

#include <gmock/gmock.h>
#include <platform/lighting/Host.h>
#include <support/ReportRecorder.h>

using namespace Lighting;
using namespace Vorl;

namespace
{

struct LampContextTest : testing::Test
{
    LampContextTest()
    {
        host.Reset();
        host.chroma.installed = true;
        host.aura = { .installed = true, .devices = { { cAuraKeyboard, 2, true }, { 7, 3 } } };
    }

    ~LampContextTest() override
    {
        EXPECT_EQ( host.auraObjects, 0 );
        EXPECT_EQ( host.chroma.loads, 0 );
    }

    Host& host = GetHost();
    ReportRecorder reports;
};

} // namespace

TEST_F( LampContextTest, RazerGetsWhatHasChangedSixtyTimesASecond )
{
    const ChromaDevice& keyboard = host.chroma.devices["CreateKeyboardEffect"];
    host.chroma.missing = { "CreateMouseEffect" };
    {
        LampContext lamps;
        lamps.SetColor( { 255, 128, 0 } );
        lamps.SetKeysColor( std::array{ +'A', 7 }, { 0, 0, 1 } );
        lamps.Update( 0.01f );
        EXPECT_EQ( keyboard.calls, 1 );
        lamps.Update( 0.01f );
        lamps.Update( 0.5f );
        EXPECT_EQ( keyboard.calls, 2 );
        EXPECT_EQ( keyboard.effect, 8 );
        std::vector<std::uint32_t> expected( 132, 0x80FF );
        expected.resize( 264 );
        expected[132 + 3 * 22 + 2] = 0x01010000;
        EXPECT_EQ( keyboard.colors, expected );
        EXPECT_EQ(
            host.chroma.devices["CreateKeypadEffect"].colors, std::vector<std::uint32_t>( 20, 0x80FF ) );
    }
    EXPECT_EQ( keyboard.effect, 0 );
    EXPECT_FALSE( host.chroma.started );
}

TEST_F( LampContextTest, AnAsusDeviceThatFailsCostsItsLightsOnly )
{
    AuraDevice &keyboard = host.aura.devices[0], &strip = host.aura.devices[1];
    {
        LampContext lamps;
        EXPECT_EQ(
            reports.TakeLines(), ( Texts{ "LampContextWin32: 2 AURA device(s)",
                                     "AURA device id: 0 type: 524288", "AURA device id: 1 type: 7" } ) );
        lamps.SetKeyColor( 'W', { 9 } );
        EXPECT_TRUE( host.WaitUntil( [&] { return keyboard.shown.keys[0x11] == 9; } ) );
        {
            const std::lock_guard lock( host.mutex );
            keyboard.broken = true;
        }
        lamps.SetColor( { 1 } );
        EXPECT_TRUE( host.WaitUntil( [&] { return strip.shown.lights[2] == 1; } ) );
        lamps.SetColor( { 2 } );
    }
    EXPECT_EQ( strip.shown.lights[2], 2u ) << "the last colour is sent before the end";
    EXPECT_THAT( reports.TakeLines(), testing::ElementsAre( testing::HasSubstr( "stays dark" ) ) );
    EXPECT_FALSE( host.aura.started );
}

TEST_F( LampContextTest, DoesWithoutWhatFailsOrIsSwitchedOff )
{
    for ( const char* call : { "Init", "Start", "Enumerate", "GetLights", "Stop" } )
    {
        host.failing = { call };
        host.chroma.devices.clear();
        LampContext().Update( 1 );
        EXPECT_EQ( host.chroma.devices.empty(), host.failing.contains( "Init" ) ) << call;
    }
    host.failing.clear();
    for ( const bool isEnabled : { false, true } )
    {
        host.aura.started = false;
        isEnabled ? EnableASUSIntegration() : DisableASUSIntegration();
        const LampContext lamps;
        EXPECT_EQ( host.aura.started, isEnabled );
    }
}
