#include <atomic>
#include <thread>

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <support/ReportRecorder.h>

#include <vorl/base/RunningScript.h>
#include <vorl/config/ConfigVariable.h>
#include <vorl/log/DeveloperBox.h>
#include <vorl/log/DeveloperBoxText.h>
#include <vorl/report/Message.h>

using namespace Vorl;
using testing::ElementsAre;
using testing::MatchesRegex;
using testing::StartsWith;

namespace
{

/// Presses the named button in every box and keeps what the last one showed.
class DeveloperBoxTest : public testing::Test
{
protected:
    DeveloperBoxTest()
    {
        SetDeveloperBoxPresenter( &Present );
        s_press.clear();
        s_shown = 0;
    }

    static const DeveloperBoxButton* Present( const DeveloperBox& box )
    {
        ++s_shown;
        s_location = box.location;
        s_message = box.message;
        s_trace = box.trace;
        s_title = box.title;
        s_buttons.clear();
        const DeveloperBoxButton* pressed = nullptr;
        for ( const DeveloperBoxButton& button : box.buttons )
        {
            s_buttons.push_back( button.text );
            if ( s_press == button.text )
                pressed = &button;
        }
        return pressed;
    }

    ReportRecorder m_reports;

    static inline std::string s_press;
    static inline int s_shown;
    static inline std::string s_title, s_location, s_message, s_trace;
    static inline Texts s_buttons;
};

[[gnu::noinline]] void ReportHere()
{
    Assert( "broken" );
    asm( "" ); // keeps the call from becoming a jump
}

} // namespace

TEST_F( DeveloperBoxTest, IgnoreButtonsCountThePlaceOfTheReport )
{
    const struct
    {
        const char* button;
        int shownOfTen;
        std::source_location location = std::source_location::current();
    } cases[] = {
        { "Ignore 1", 10 },
        { "Ignore 5", 2 },
        { "Ignore all", 1 },
        { "Ignore all", 10, std::source_location() },
    };

    for ( const auto& [button, shownOfTen, location] : cases )
    {
        s_press = button;
        s_shown = 0;
        for ( int i = 0; i < 10; ++i )
            Assert( "again", location );
        EXPECT_EQ( s_shown, shownOfTen ) << button;
    }
    EXPECT_EQ( m_reports.TakeAssertions().size(), 40 );
}

TEST_F( DeveloperBoxTest, SettingsKeepBoxesAway )
{
    const auto set = []( const char* name, const char* value )
    { EXPECT_TRUE( GetConfigVarRegistry()->Find( name )->SetFromString( value ) ); };

    set( "show_assert_dialog", "0" );
    set( "show_crash_dialog", "0" );
    ReportHere();
    EXPECT_THROW( VORL_ABORT( "end" ), AbortReported );
    EXPECT_EQ( s_shown, 0 );

    set( "show_assert_dialog", "1" );
    set( "show_crash_dialog", "1" );
    ReportHere();
    EXPECT_THROW( Abort( "end", false ), AbortReported );
    EXPECT_EQ( s_shown, 1 );
    EXPECT_THROW( VORL_ABORT( "end" ), AbortReported );
    EXPECT_EQ( s_shown, 2 );
    EXPECT_THAT( s_buttons, ElementsAre( "Abort" ) );
    m_reports.TakeAssertions();
}

TEST_F( DeveloperBoxTest, AnAssertionCanBeAnsweredWithAbort )
{
    s_press = "Abort";
    try
    {
        ReportHere();
        ADD_FAILURE() << "went on";
    }
    catch ( const AbortReported& abort )
    {
        EXPECT_STREQ( abort.what(), "VORL_ASSERT( broken )" );
    }
    EXPECT_EQ( s_shown, 1 );
    m_reports.TakeAssertions();
}

TEST_F( DeveloperBoxTest, ShowsPlaceTraceAndTitle )
{
    SetDeveloperBoxOwner( []( bool ) { return "r1234"; } );
    ReportHere();
    SetDeveloperBoxOwner( nullptr );

    EXPECT_EQ( s_title, "r1234" );
    EXPECT_EQ( s_message, "broken\r\n" );
    EXPECT_THAT( s_location, StartsWith( "tests/zar/log/DeveloperBoxTest:" ) );
    EXPECT_THAT( s_trace, MatchesRegex( "DeveloperBoxTest.cpp:[0-9]+ - ReportHere\r\n"
                                        "DeveloperBoxTest.cpp:[0-9]+ - [^\n]*Title_Test::TestBody\r\n"
                                        ".* - main\r\n.*" ) );
    EXPECT_THAT( s_buttons, ElementsAre( "Ignore all", "Ignore 5", "Ignore 1", "Abort" ) );
    m_reports.TakeAssertions();
}

TEST_F( DeveloperBoxTest, BreaksLinesAndNamesScripts )
{
    const RunningScript outer( "door.lua" );
    const RunningScript inner( "hinge.lua" );
    std::thread( [] { const RunningScript elsewhere( "other.lua" ); } ).join();

    const std::string message = std::string( 250, 'a' ) + "\n" + std::string( 109, 'b' ) + "\u00E4";
    const char* trace = "1 lj_BC_FUNCC\r\nplain\n2 lj_BC_FUNCC\n3 lj_BC_FUNCC\n";
    ShowAssertDialog( DeveloperBoxKind::Message, message.c_str(), trace, nullptr );

    const std::string a( 110, 'a' );
    EXPECT_EQ( s_message, a + "\r\n" + a + "\r\n" + std::string( 30, 'a' ) + "\r\n" +
                              std::string( 109, 'b' ) + "\r\n\u00E4\r\n" );
    EXPECT_EQ( s_trace, "LUA SCRIPT: `hinge.lua`\r\nplain\r\nLUA SCRIPT: `door.lua`\r\n3 lj_BC_FUNCC\r\n" );
    EXPECT_THAT( s_buttons, ElementsAre( "Ok" ) );
    EXPECT_STREQ( RunningScript::GetLastStarted(), "other.lua" );
}

TEST( DeveloperBoxText, WhatHasNoRoomIsCounted )
{
    const struct
    {
        const char* text;
        std::size_t lines;
        const char* shown;
        std::size_t missing;
    } cases[] = { { "", 2, "", 0 }, { "one\r\ntwo\r\n", 2, "one\ntwo\n", 0 },
        { "a longer line\nb\n\nc", 2, "a lon\nger l\n", 4 }, { "four\u00E4", 2, "four\n\u00E4\n", 0 } };

    for ( const auto& [text, lines, shown, missing] : cases )
    {
        Message fitting;
        EXPECT_EQ( AppendFittingText( fitting, text, lines, 5 ), missing );
        EXPECT_EQ( fitting.View(), shown );
    }
}

TEST_F( DeveloperBoxTest, TextsMayBeMissing )
{
    s_press = "Ignore all";
    EXPECT_EQ( ShowAssertDialog( DeveloperBoxKind::Assertion, nullptr, nullptr, nullptr ),
        DeveloperBoxAnswer::Continue );
    EXPECT_EQ( s_message + s_trace + s_location, "" );
}

TEST_F( DeveloperBoxTest, AThirdBoxInsideTheOthersIsAnsweredWithAbort )
{
    static Texts answers;
    SetDeveloperBoxPresenter(
        []( const DeveloperBox& ) -> const DeveloperBoxButton*
        {
            const auto answer = ShowAssertDialog( DeveloperBoxKind::Message, "inside", "", "" );
            answers.push_back( answer == DeveloperBoxAnswer::Abort ? "abort" : "continue" );
            return nullptr;
        } );
    for ( int i = 0; i < 2; ++i )
        EXPECT_EQ(
            ShowAssertDialog( DeveloperBoxKind::Message, "outside", "", "" ), DeveloperBoxAnswer::Continue );
    EXPECT_EQ( answers, ( Texts{ "abort", "continue", "abort", "continue" } ) );
}

TEST_F( DeveloperBoxTest, ThreadsMayReportAtOnce )
{
    constexpr int cThreads = 4;
    constexpr int cReports = 25;
    static std::atomic<int> traced;
    traced = 0;
    SetDeveloperBoxPresenter(
        []( const DeveloperBox& box )
        {
            traced += std::string_view( box.trace ).starts_with( "DeveloperBoxTest.cpp:" );
            return &box.buttons[1]; // "Ignore 5", which a report without a place cannot ask for
        } );
    std::vector<std::thread> threads;
    for ( int thread = 0; thread < cThreads; ++thread )
        threads.emplace_back(
            []
            {
                for ( int i = 0; i < cReports; ++i )
                    Assert( "busy", std::source_location() );
            } );
    for ( std::thread& thread : threads )
        thread.join();
    EXPECT_EQ( traced, cThreads * cReports );
    EXPECT_EQ( m_reports.TakeAssertions().size(), cThreads * cReports );
}
