#include <vorl/config/ConfigVariable.h>

#include <limits>
#include <thread>

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <vorl/config/Config.h>
#include <vorl/math/Vector2.h>
#include <vorl/math/Vector3.h>

#include <support/ReportRecorder.h>

using namespace Vorl;
using testing::ElementsAre;

namespace
{

ConfigVariable<bool> g_global( "test_global", 4, true );

struct Setting
{
    const char* text;
    bool isRead;
    const char* result;
};

/// Sets the texts one after the other and compares what the variable then holds.
template<class T>
void TestTexts( T start, std::initializer_list<Setting> settings )
{
    ConfigVariable<T> variable( "test_texts", 0, start );
    std::string told = variable.ToString().c_str();
    variable.RegisterCallback( [&]( const T& ) { told = variable.ToString().c_str(); } );
    for ( const auto& [text, isRead, result] : settings )
    {
        EXPECT_EQ( variable.SetFromString( text ), isRead ) << text;
        EXPECT_EQ( variable.ToString(), result ) << text;
        EXPECT_EQ( told, result ) << text;
    }
    EXPECT_EQ( GetConfig()->GetTree().GetValue( "test_texts", "none" ), "none" );
    variable.ClearCallbacks();
}

TEST( ConfigVariable, ReadsAndWritesItsValueAsText )
{
    TestTexts<bool>( false, { { "1", true, "1" }, { "0x", true, "0" }, { "2", false, "0" },
                                { " 1", false, "0" }, { "true", false, "0" }, { "", false, "0" } } );
    TestTexts<int>(
        42, { { "12px", true, "12" }, { "-7", true, "-7" }, { "", false, "-7" }, { "+5", false, "-7" },
                { "2147483648", false, "-7" }, { "-2147483648", true, "-2147483648" } } );
    TestTexts<unsigned>( 1, { { "4294967295", true, "4294967295" }, { "4294967296", false, "4294967295" },
                                { "-1", false, "4294967295" }, { "7 8", true, "7" } } );
    TestTexts<std::uint64_t>( 1, { { "18446744073709551615", true, "18446744073709551615" } } );
    TestTexts<float>( 1, { { "0.1", true, "0.100000001" }, { "1e3", true, "1000" }, { ",5", false, "1000" },
                             { "-INF", true, "-inf" } } );
    TestTexts<UtfString>( "", { { "  a b ", true, "  a b " }, { "", true, "" } } );
    TestTexts<Math::Vector2>( {}, { { "1,2.5", true, "1 2.5" }, { "3", false, "1 2.5" } } );
    TestTexts<Math::Vector3>(
        { 1, 2, 3 }, { { "1.0000001,2,3", true, "1 2 3" }, { "1.001,2,3", true, "1.00100005 2 3" },
                         { "1, 2, 3", false, "1.00100005 2 3" }, { "1,2", false, "1.00100005 2 3" },
                         { "2.5abc,0,0,9", true, "2.5 0 0" } } );
}

/// What the configuration holds after a value was set is what SetFromString reads.
template<class T>
void TestRecording( T first, T second )
{
    ConfigVariable<T> variable( "test_recording", 0, first );
    std::vector<std::string> seen;
    variable.RegisterCallback( [&]( const T& )
        { seen.emplace_back( GetConfig()->GetTree().GetValueView( "test_recording", "" ) ); } );
    variable.ResetToDefault();
    variable.SetValue( first );
    EXPECT_THAT( seen, ElementsAre() );
    variable.SetValue( second );
    variable.ResetToDefault();
    ASSERT_EQ( seen.size(), 2u );
    EXPECT_EQ( variable.Get(), first );
    EXPECT_TRUE( variable.SetFromString( seen[0] ) );
    EXPECT_EQ( variable.Get(), second );
    EXPECT_TRUE( variable.SetFromString( seen[1] ) );
    EXPECT_EQ( variable.Get(), first );
    variable.ClearCallbacks();
}

TEST( ConfigVariable, RecordsWhatTheProgramSetsBeforeCallbacksRun )
{
    TestRecording<bool>( true, false );
    TestRecording<int>( 3, std::numeric_limits<int>::min() );
    TestRecording<float>( 0.1f, std::numeric_limits<float>::denorm_min() );
    TestRecording<UtfString>( "", " a \"long\" text, longer than the string's own room" );
    TestRecording<Math::Vector3>( { 20, 0, 0 }, { 0.1f, -1e30f, 3 } );
}

TEST( ConfigVariable, IsFoundByNameWhileItLives )
{
    EXPECT_EQ( GetConfigVarRegistry()->Find( "test_global" ), &g_global );

    ConfigVarRegistry registry;
    {
        ConfigVariable<int> b( "b", 2, 1, &registry );
        ConfigVariable<float> a( "a", 0, 1, &registry );
        EXPECT_THAT( registry.GetVariables(), ElementsAre( &a, &b ) );
        ReportRecorder reports;
        {
            ConfigVariable<bool> taken( "b", 0, false, &registry );
            EXPECT_EQ( reports.TakeAssertions(), Texts{ "\"b\": duplicated ConfigVariable name!" } );
        }
        EXPECT_EQ( registry.Find( "b" ), &b );
    }
    EXPECT_EQ( registry.Find( "b" ), nullptr );
}

TEST( ConfigVariable, CallbacksMayChangeTheVariableAndItsCallbacks )
{
    ConfigVariable<int> variable( "test_callbacks", 0, 0 );
    std::vector<std::string> calls;
    std::uint32_t second = 0;
    const auto record = [&]( const char* name )
    { return [&calls, name]( const int& value ) { calls.push_back( name + std::to_string( value ) ); }; };
    std::uint32_t first = variable.RegisterCallback(
        [&]( const int& value )
        {
            record( "first" )( value );
            variable.UnregisterCallback( first );
            variable.UnregisterCallback( second );
            variable.RegisterCallback( record( "new" ) );
            variable.SetValue( 2 );
        } );
    second = variable.RegisterCallback( record( "second" ) );
    variable.RegisterCallback( record( "third" ) );
    variable.SetValue( 1 );
    EXPECT_THAT( calls, ElementsAre( "first1", "third2", "new2", "third2" ) );

    ReportRecorder reports;
    variable.UnregisterCallback( second );
    EXPECT_EQ(
        reports.TakeLines(), Texts{ "ERROR: Unabled to unregister callback (cvar 'test_callbacks')" } );
    variable.ClearCallbacks();
}

TEST( ConfigVariable, IsReadWhileOtherThreadsSetIt )
{
    ConfigVariable<UtfString> text( "test_text", 0, "" );
    ConfigVariable<float> number( "test_number", 0, 0 );
    const auto& place = number.GetValueRef();
    const auto set = [&]( char c )
    {
        for ( int i = 1; i <= 2000; ++i )
        {
            UtfString value;
            value.append( i % 50, c );
            text.SetValue( value );
            number.SetValue( float( i ) );
        }
    };
    std::thread a( set, 'a' ), b( set, 'b' );
    for ( int i = 0; i < 2000; ++i )
    {
        const UtfString value = text.Get();
        for ( const char c : value )
            ASSERT_EQ( c, *value.begin() );
        ASSERT_LE( place, 2000 );
    }
    a.join();
    b.join();
    EXPECT_EQ( place, 2000 );
}

TEST( Config, TellsItsListenersAndStoresTheValue )
{
    Config config;
    std::string heard;
    const std::uint32_t id = config.GetListeners().Add(
        [&]( UtfStringView name, UtfStringView value )
        {
            heard.append( name ).append( "=" ).append( value );
            EXPECT_EQ( config.GetTree().GetValue( name, "none" ), "none" );
        } );
    config.Set( "name", "value" );
    EXPECT_TRUE( config.GetListeners().Remove( id ) );
    config.Set( "name", "other" );
    EXPECT_EQ( heard, "name=value" );
    EXPECT_EQ( config.GetTree().GetValue( "name", "" ), "other" );
}

} // namespace
