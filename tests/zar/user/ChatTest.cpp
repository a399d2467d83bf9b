#include <ctime>

#include <gmock/gmock.h>

#include <support/LocalChatServer.h>
#include <support/ReportRecorder.h>

#include <vorl/user/win32/GameStreamingTwitchWin32.h>

using namespace Vorl;
using namespace testing;
using namespace std::chrono_literals;

namespace
{

constexpr char cToken[] = "oauth:secret";
const std::string cNotice = "PRIVMSG #channel :/me ";

struct Chat : Test
{
    Chat() { SetOnCommand( {} ); }

    /// Commands are noted as "user action", and then given to `more`.
    void SetOnCommand( std::function<void()> more )
    {
        const auto command = [this, more]( const UtfString& action, const UtfString& user, int )
        {
            {
                const std::lock_guard lock( mutex );
                commands.emplace_back( user + " " + action );
            }
            if ( more )
                more();
        };
        const auto options = [this]( const UtfString&, Vector<UtfString>& actions, Vector<UtfString>& labels )
        { actions = labels = choices; };
        chat->SetCallbacks( command, options, [this] { ++endings; } );
    }

    Texts LogIn( const char* channel = "channel", const char* token = cToken )
    {
        server.Listen();
        chat->StartSession( { channel, token } );
        server.Accept();
        return { server.ReadLine(), server.ReadLine(), server.ReadLine() };
    }

    void Join()
    {
        LogIn();
        server.Send( ":channel!channel@host JOIN #channel\r\n" );
        ASSERT_EQ( server.ReadLine(), cNotice + "[AN INTERACTIVE STREAM HAS STARTED]" );
    }

    /// Answers the line that lists the commands.
    std::string StartEvent( StreamingEvent kind )
    {
        chat->StartEvent( "template_2", kind );
        EXPECT_EQ( server.ReadLine(), cNotice + "[THE EVENT HAS STARTED]" );
        return server.ReadLine();
    }

    /// Returns when the reader has dealt with all that was sent, and gives the commands up to there.
    Texts TakeCommands()
    {
        server.Send( "PING\r\n" );
        EXPECT_EQ( server.ReadLine(), "PONG :tmi.test" );
        const std::lock_guard lock( mutex );
        return std::exchange( commands, {} );
    }

    /// Runs frames of the given length until the session stops.
    StreamingError WaitForError( float frameSeconds = 0 )
    {
        EXPECT_TRUE( Eventually(
            [&]
            {
                chat->Update( frameSeconds );
                return chat->GetState() == StreamingState::Stopped;
            } ) );
        return chat->GetError();
    }

    ReportRecorder reports;
    LocalChatServer server;
    Vector<UtfString> choices{ "rain", "sun" };
    std::mutex mutex;
    Texts commands;
    int endings = 0;
    std::optional<GameStreamingTwitchWin32> chat{ ChatServer{ "127.0.0.1", server.GetPort(), "tmi.test" } };
};

} // namespace

TEST_F( Chat, NeedsAChannelAndAToken )
{
    const std::pair<GameStreamingSessionDesc, StreamingError> cases[] = {
        { { "", "" }, StreamingError::Channel },
        { { "channel", "" }, StreamingError::Authentication },
        { {}, StreamingError::Authentication },
        { { .accessToken = cToken }, StreamingError::Channel },
    };
    for ( const auto& [desc, error] : cases )
    {
        chat->StartSession( desc );
        EXPECT_EQ( chat->GetState(), StreamingState::Stopped );
        EXPECT_EQ( chat->GetError(), error );
    }
    Join();
    EXPECT_EQ( chat->GetState(), StreamingState::Connected );
    EXPECT_EQ( chat->GetError(), StreamingError::None );
}

TEST_F( Chat, ViewersVote )
{
    Join();
    server.Say( "early", "!A" );
    EXPECT_THAT( TakeCommands(), IsEmpty() );

    choices = { "a", "b", "c", "d", "e", "f", "g" };
    EXPECT_EQ(
        StartEvent( StreamingEvent::Vote ), cNotice + "[NEW VOTE] Type : !A a !B b !C c !D d !E e !F f " );
    for ( const char* message : { "!B", "!B", "!a", "!G", "A", "", "!F please: now" } )
        server.Say( "ann", message );
    EXPECT_THAT( TakeCommands(), ElementsAre( "ann b", "ann b", "ann f" ) );
    EXPECT_THAT( reports.TakeLines(),
        IsSupersetOf( { "ann: !B", "There is no such cmd : !G in current the template : 1" } ) );

    EXPECT_EQ( StartEvent( StreamingEvent::TapVote ), cNotice + "[TAP VOTE EVENT] Type : !A !B" );
    server.Say( "bob", "!B" );
    EXPECT_THAT( TakeCommands(), ElementsAre( "bob tap_tap_negative" ) );
    EXPECT_EQ( StartEvent( StreamingEvent::Tap ), cNotice + "[TAP EVENT] Type : !taptap" );
    server.Say( "bob", "!B" );
    server.Say( "bob", "!taptap" );
    EXPECT_THAT( TakeCommands(), ElementsAre( "bob tap_tap" ) );

    chat->StartEvent( "", StreamingEvent::None );
    chat->AnnounceResult( "b" );
    chat->EndSession();
    EXPECT_EQ( server.ReadLine(), cNotice + "[THE EVENT HAS ENDED]" );
    EXPECT_EQ( server.ReadLine(), cNotice + "[COMMUNITY VOTED] b" );
    EXPECT_EQ( endings, 1 );
    EXPECT_EQ( chat->GetState(), StreamingState::Idle );
    EXPECT_EQ( chat->GetError(), StreamingError::None );
}

TEST_F( Chat, NothingSmugglesALineIn )
{
    EXPECT_THAT( LogIn( "ŻÓŁW\r\nQUIT", "oauth:\nQUIT" ),
        ElementsAre( "PASS oauth:QUIT", "NICK żółwquit", "JOIN #żółwquit" ) );
    chat->AnnounceResult( "x\r\nQUIT" );
    EXPECT_EQ( server.ReadLine(), "PRIVMSG #żółwquit :/me [COMMUNITY VOTED] xQUIT" );
}

TEST_F( Chat, SplitLinesCountAndEndlessOnesDoNot )
{
    Join();
    StartEvent( StreamingEvent::Vote );
    for ( const char byte : std::string( ":ann!a@h PRIVMSG #channel :!A\r\n" ) )
    {
        server.Send( { &byte, 1 } );
        std::this_thread::sleep_for( 1ms );
    }
    server.Say( "long", "!A " + std::string( 8000, 'x' ) );
    server.Send( std::string( 1 << 20, 'x' ) );
    server.Say( "tail", "!A" );
    server.Say( "bob", "!B" );
    EXPECT_THAT( TakeCommands(), ElementsAre( "ann rain", "long rain", "bob sun" ) );
}

TEST_F( Chat, ViewersNeitherEndTheSessionNorSteerTheLog )
{
    Join();
    StartEvent( StreamingEvent::Vote );
    server.Say( "eve", "tmi.test NOTICE * :Login authentication failed" );
    server.Say( "eve", "\r:tmi.test NOTICE * :Improperly formatted auth" );
    server.Say( "eve", std::string( "\x1B[2J" ) + cToken );
    server.Say( "eve", std::string( "!" ) + cToken );
    server.Say( "eve", std::strchr( cToken, ':' ) + 1 );
    server.Send( "\r\n\n!\r\n!:\r\n:!:\r\n" );
    server.Say( "eve", "PING" );
    EXPECT_EQ( server.ReadLine(), "PONG :tmi.test" );
    EXPECT_THAT( TakeCommands(), IsEmpty() );
    EXPECT_EQ( chat->GetState(), StreamingState::Connected );
    EXPECT_THAT(
        reports.TakeLines(), AllOf( Contains( "eve: [2J***" ), Each( Not( HasSubstr( "secret" ) ) ) ) );
}

TEST_F( Chat, TheServerRejectsTheLogin )
{
    for ( const char* notice : { ":tmi.test NOTICE * :Improperly formatted auth\r\n",
              ":tmi.test NOTICE * :Login authentication failed\r\n" } )
    {
        LogIn();
        server.Send( notice );
        server.HangUp();
        EXPECT_EQ( WaitForError(), StreamingError::Authentication );
        chat->StartSession( { "channel", cToken } );
        chat->EndSession();
        EXPECT_EQ( chat->GetError(), StreamingError::Authentication );
        EXPECT_EQ( reports.TakeLines(), Texts{ "ERROR: session is already running!" } );
    }
}

TEST_F( Chat, TheServerHangsUp )
{
    Join();
    server.HangUp();
    for ( int i = 0; i < 3; ++i )
        chat->AnnounceResult( "to nobody" );
    EXPECT_EQ( WaitForError(), StreamingError::Network );
    chat->AnnounceResult( "to nobody" );
}

TEST_F( Chat, WithoutAnAnswerItSleepsUntilTheTimeIsUp )
{
    const std::function<void()> servers[] = { [] {}, [&] { server.Stall(); }, [&] { server.Listen(); } };
    for ( const auto& prepare : servers )
    {
        prepare();
        chat->StartSession( { "channel", cToken } );
        const std::clock_t start = std::clock();
        std::this_thread::sleep_for( 200ms );
        EXPECT_LT( std::clock() - start, CLOCKS_PER_SEC / 10 );
        chat->Update( 2.9f );
        EXPECT_EQ( chat->GetState(), StreamingState::Connecting );
        EXPECT_EQ( WaitForError( 0.2f ), StreamingError::Channel );
        chat->EndSession();
    }
}

TEST_F( Chat, AServerThatDoesNotReadHoldsNobodyUp )
{
    Join();
    const UtfString result = std::string( 50'000, 'x' ).c_str();
    for ( int i = 0; i < 150; ++i )
        chat->AnnounceResult( result );

    // What was not dropped arrives in whole lines, and then there is room again.
    const std::string whole = cNotice + "[COMMUNITY VOTED] " + result.c_str();
    std::string line;
    while ( ( line = server.ReadLine() ) == whole )
        chat->AnnounceResult( "last" );
    EXPECT_EQ( line, cNotice + "[COMMUNITY VOTED] last" );
}

TEST_F( Chat, EndsAtAnyMoment )
{
    server.Listen();
    for ( int moment = 0; moment < 60; ++moment )
    {
        chat->StartSession( { "channel", cToken } );
        std::this_thread::sleep_for( moment * 10us );
        if ( moment % 2 )
            chat->EndSession();
        else
            chat.emplace( ChatServer{ "127.0.0.1", server.GetPort() } );
        EXPECT_EQ( chat->GetState(), StreamingState::Idle );
        EXPECT_EQ( chat->GetError(), StreamingError::None );
    }
}

TEST_F( Chat, TheCommandCallbackMayUseTheService )
{
    Join();
    StartEvent( StreamingEvent::Vote );
    SetOnCommand(
        [this]
        {
            chat->EndSession();
            chat->ClearCallbacks();
            chat->AnnounceResult( "first" );
            throw std::runtime_error( "no ballot box" );
        } );
    server.Say( "ann", "!A" );
    server.Say( "bob", "!A" );
    EXPECT_EQ( server.ReadLine(), cNotice + "[COMMUNITY VOTED] first" );
    EXPECT_THAT( TakeCommands(), ElementsAre( "ann rain" ) );
    EXPECT_THAT(
        reports.TakeAssertions(), ElementsAre( HasSubstr( "EndSession" ), HasSubstr( "no ballot box" ) ) );
    EXPECT_EQ( chat->GetState(), StreamingState::Connected );
}

TEST_F( Chat, ClearingTheCallbacksWaitsForTheOneUnderWay )
{
    Join();
    StartEvent( StreamingEvent::Vote );
    std::atomic<bool> isRunning = false;
    SetOnCommand(
        [&]
        {
            isRunning = true;
            chat->AnnounceResult( "counting" );
            std::this_thread::sleep_for( 100ms );
            isRunning = false;
        } );
    server.Say( "ann", "!A" );
    EXPECT_EQ( server.ReadLine(), cNotice + "[COMMUNITY VOTED] counting" );
    chat->ClearCallbacks();
    EXPECT_FALSE( isRunning );
}

TEST_F( Chat, KeepsScenesAndParticipantsForTheGame )
{
    chat->AddScene( { "taptap_scene", "other" } );
    chat->RemoveScene( "template_6_scene" );
    chat->AddParticipant( { 1, "ann" } );
    chat->AddParticipant( { 1, "bob" } );
    chat->RemoveParticipant( 2 );
    EXPECT_EQ( chat->GetScenes().size(), 7u );
    EXPECT_EQ( chat->GetScenes().at( "taptap_scene" ).templateName, "taptap" );
    EXPECT_THAT( chat->GetParticipants(), ElementsAre( Pair( 1, "ann" ) ) );
    EXPECT_THAT(
        reports.TakeLines(), ElementsAre( "GameStreaming::AddScene - scene already exist :taptap_scene",
                                 "GameStreaming::AddParticipant - participant already exist :1",
                                 "GameStreaming::RemoveParticipant - does not exist :2" ) );
}
