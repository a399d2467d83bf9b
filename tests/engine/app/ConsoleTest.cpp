#include <gtest/gtest.h>
#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>

#include <vorl/app/console/Console.h>
#include <vorl/application/ApplicationWin32.h>
#include <vorl/config/Config.h>
#include <vorl/config/ConfigVariable.h>
#include <vorl/input/InputContext.h>
#include <vorl/input/TextInputOwnership.h>
#include <vorl/math/Vector2.h>

using namespace Vorl;

namespace
{

ConfigVariable<bool> g_fog( "test_fog", 4, false );
ConfigVariable<float> g_speed( "test_speed", 4, 0.5f );
ConfigVariable<UtfString> g_mode( "test_mode", 4, "low" );
ConfigVariable<Math::Vector2> g_wind( "test_wind", 4, { 0, 1 } );

/// The variables' values as one text, after which they have their defaults again.
std::string TakeValues()
{
    std::string values;
    for ( ConfigVariableBase* variable :
        std::initializer_list<ConfigVariableBase*>{ &g_fog, &g_speed, &g_mode } )
    {
        values += variable->ToString().View();
        values += ' ';
        variable->ResetToDefault();
    }
    return values;
}

} // namespace

TEST( Console, ChangesConfigurationVariables )
{
    const struct
    {
        std::vector<const char*> lines;
        const char* values;
    } cases[] = {
        { { "set test_fog 1", "  set  test_speed 2  " }, "1 2 low " },
        { { "set test_mode \"very high\"" }, "0 0.5 very high " },
        { { "set test_mode" }, "0 0.5  " },
        { { "toggle test_fog" }, "1 0.5 low " },
        { { "toggle test_fog", "toggle test_fog" }, "0 0.5 low " },
        { { "toggle test_mode low high" }, "0 0.5 high " },
        { { "toggle test_speed 0.5 0.1 7", "toggle test_speed 0.5 0.1 7" }, "0 7 low " },
        { { "toggle test_mode a b" }, "0 0.5 a " },
        { { "", "   " }, "0 0.5 low " },
    };

    for ( const auto& test : cases )
    {
        for ( const char* line : test.lines )
            EXPECT_TRUE( Console::Instance()->Execute( line ) ) << line;
        EXPECT_EQ( TakeValues(), test.values ) << test.lines[0];
    }
}

TEST( Console, OnlyConfigToggleIsRemembered )
{
    const auto getRemembered = []
    { return std::string( GetConfig()->GetTree().GetValue( "test_mode", "" ).View() ); };
    GetConfig()->Set( "test_mode", "as before" );
    Console::Instance()->Execute( "toggle test_mode low high" );
    EXPECT_EQ( getRemembered(), "as before" );
    Console::Instance()->Execute( "config_toggle test_mode low high" );
    EXPECT_EQ( getRemembered(), "low" );
}

TEST( Console, TogglesVectorsAsSetReadsThem )
{
    for ( const char* expected : { "2.5,3", "0,1.0" } )
    {
        EXPECT_TRUE( Console::Instance()->Execute( "config_toggle test_wind 0,1.0 2.5,3" ) );
        EXPECT_TRUE( g_wind.HasValue( expected ) );
        EXPECT_TRUE( g_wind.HasValue( GetConfig()->GetTree().GetValue( "test_wind", "" ) ) );
    }
    EXPECT_EQ( g_wind.ToString(), "0 1" );
}

TEST( Console, ReportsWhatItDoesNotUnderstand )
{
    const std::pair<const char*, const char*> cases[] = {
        { "dance now", "unknown command" },
        { "set test_mode very high", "use: set NAME VALUE" },
        { "set test_frog 1", "unknown configuration variable" },
        { "set test_speed fast", "the variable takes no such value" },
        { "toggle", "use: toggle NAME [VALUE ...]" },
        { "config_toggle test_frog", "unknown configuration variable" },
        { "bind a", "use: bind KEY COMMAND" },
        { "bind any set test_fog 1", "unknown key" },
    };
    ReportRecorder reports;
    for ( const auto& [line, error] : cases )
    {
        EXPECT_FALSE( Console::Instance()->Execute( line ) );
        EXPECT_EQ( reports.TakeLines(), Texts{ std::string( "ERROR: `" ) + line + "`: " + error } );
    }
    EXPECT_EQ( TakeValues(), "0 0.5 low " );

    EXPECT_TRUE( Console::Instance()->Execute( "set test_speed 2,5" ) );
    EXPECT_EQ( reports.TakeLines(), Texts{ "`2,5` is read as 2" } );
    TakeValues();
}

TEST( Console, CommandsCanComeAndGo )
{
    int calls = 0;
    const std::uint64_t handle = Console::Instance()->AddCommand( "count",
        [&]( const CmdArguments& arguments )
        {
            calls += int( arguments.size() );
            return UtfString();
        } );
    EXPECT_TRUE( Console::Instance()->Execute( "count a \"b c\" d" ) );
    EXPECT_EQ( calls, 3 );
    Console::Instance()->RemoveCommand( handle );
    EXPECT_FALSE( Console::Instance()->Execute( "count a" ) );
}

TEST( Console, KeysRunCommandsInFrames )
{
    struct Application final : ApplicationWin32
    {
        Application()
            : ApplicationWin32( { "ConsoleTest" } )
        {
        }

        void Press( std::uint32_t key )
        {
            InputContext::Instance()->Dispatch( KeyUpEvent{ { INPUT_DEVICE_KEYBOARD }, key } );
        }

        void OnFrame( float ) override
        {
            auto* field = reinterpret_cast<GuiTextEditNode*>( this );
            switch ( ++frames )
            {
            case 1:
                Press( 'F' );
                break;
            case 2:
                EXPECT_EQ( TakeValues(), "1 0.5 low " );
                TextInputOwnership::Instance()->Acquire( field );
                Press( 'F' );
                break;
            case 3:
                EXPECT_EQ( TakeValues(), "0 0.5 low " );
                TextInputOwnership::Instance()->Release( field );
                Press( 113 );
                break;
            case 4:
                EXPECT_EQ( TakeValues(), "0 0.5 very high " );
                Press( 114 );
                break;
            default:
                EXPECT_EQ( TakeValues(), "0 0.5 a \"low\" one " );
                RequestExit();
            }
        }

        int frames = 0;
    };

    const TemporaryFolder home;
    setenv( "HOME", ( home / "" ).c_str(), true );
    EXPECT_TRUE( Console::Instance()->Execute( "bind f toggle test_fog" ) );
    EXPECT_TRUE( Console::Instance()->Execute( "bind f2 'set test_mode \"very high\"'" ) );
    EXPECT_TRUE( Console::Instance()->Execute( "bind f3 set test_mode 'a \"low\" one'" ) );
    RunApplication( MakeUnique<Application>(), {} );
}

TEST( Console, NeedsNoInput )
{
    struct Application final : ApplicationAbstract
    {
        Application()
            : ApplicationAbstract( { "ConsoleTest" } )
        {
        }

        void OnFrame( float ) override { RequestExit( 5 ); }
    };

    const TemporaryFolder home;
    setenv( "HOME", ( home / "" ).c_str(), true );
    EXPECT_EQ( RunApplication( MakeUnique<Application>(), {} ), 5 );
}
