#include <vorl/user/win32/GameStreamingTwitchWin32.h>

#include <algorithm>
#include <clocale>
#include <cwctype>

#include <vorl/base/OutsideText.h>
#include <vorl/base/ReplaceAll.h>
#include <vorl/base/Utf8.h>
#include <vorl/platform/Thread.h>
#include <vorl/report/Report.h>
#include <vorl/user/win32/ChatConnection.h>

namespace Vorl
{

namespace
{

constexpr float cJoinSeconds = 3;
constexpr char cNoAction[] = "TWITCH_DUMMY_CMD";
constexpr UtfStringView cLoginFailures[] = {
    " NOTICE * :Improperly formatted auth", " NOTICE * :Login authentication failed" };

/// The service whose session this thread reads.
constinit thread_local const GameStreamingTwitchWin32* t_readerOf = nullptr;

UtfString ToLowerChannel( UtfStringView name )
{
    static const locale_t s_locale = newlocale( LC_CTYPE_MASK, "C.UTF-8", nullptr );
    UtfString lower;
    for ( const char *cursor = name.data(), *end = cursor + name.size(); cursor != end; )
    {
        const char32_t codePoint = Utf8DecodeCodePoint( cursor, end );
        lower +=
            EncodeUtf8CodePoint( s_locale ? towlower_l( codePoint, s_locale ) : std::towlower( codePoint ) );
    }
    return lower;
}

/// Logs what came from the chat, where anybody may have pasted the token.
void LogChat(
    UtfStringView line, UtfStringView token, std::source_location location = std::source_location::current() )
{
    constexpr UtfStringView cPrefix = "oauth:"; // some paste what follows it alone
    const UtfStringView secret = token.substr( token.starts_with( cPrefix ) ? cPrefix.size() : 0 );
    if ( IsLoggingEnabled() )
        LogInfo(
            ReplaceAll( ReplaceAll( WithoutControlCharacters( line ), token, "***" ), secret, "***" ).c_str(),
            location );
}

/// Only the server can begin a line with its own name.
bool IsLoginFailure( UtfStringView line, UtfStringView serverName )
{
    line.remove_prefix( line.starts_with( ':' ) );
    return line.starts_with( serverName ) &&
           std::ranges::count( cLoginFailures, line.substr( serverName.size() ) );
}

} // namespace

struct GameStreamingTwitchWin32::Session
{
    const UtfString channel;
    const UtfString token;
    const UtfString joinLine = UtfString( "JOIN #" ) + channel;
    ChatConnection connection = {};
};

GameStreamingTwitchWin32::GameStreamingTwitchWin32( ChatServer server )
    : GameStreaming( StreamingPlatform::Twitch )
    , m_server( std::move( server ) )
{
}

GameStreamingTwitchWin32::~GameStreamingTwitchWin32()
{
    JoinReader();
}

void GameStreamingTwitchWin32::StartSession( const GameStreamingSessionDesc& desc )
{
    const std::lock_guard lock( m_mutex );
    if ( m_session )
        return LogInfo( "ERROR: session is already running!" );
    m_error = StreamingError::None;
    m_state = StreamingState::Connecting;
    const UtfString channel = WithoutControlCharacters( desc.channelName );
    const UtfString token = WithoutControlCharacters( desc.accessToken );
    if ( channel.empty() || token.empty() )
        return Fail( channel.empty() ? StreamingError::Channel : StreamingError::Authentication );
    if ( token == TWITCH_TOKEN_NOT_SET )
    {
        LogInfo( "GameStreamingTwitchWin32::StartSession : twitch oauth was not set" );
        return Fail( StreamingError::Authentication );
    }
    if ( channel == TWITCH_CHANNEL_NAME_NOT_SET )
    {
        LogInfo( "GameStreamingTwitchWin32::StartSession : twitch channel name was not set" );
        return Fail( StreamingError::Channel );
    }
    m_joinTimer.reset();
    m_session = MakeUnique<Session>( ToLowerChannel( channel ), token );
    m_reader = std::thread( &GameStreamingTwitchWin32::Run, this, std::ref( *m_session ) );
}

void GameStreamingTwitchWin32::Fail( StreamingError error )
{
    if ( m_state == StreamingState::Stopped )
        return;
    m_error = error;
    m_state = StreamingState::Stopped;
    if ( m_session )
        m_session->connection.Stop();
}

void GameStreamingTwitchWin32::Update( float seconds )
{
    const std::lock_guard lock( m_mutex );
    if ( m_state == StreamingState::Connecting && m_joinTimer && m_joinTimer->Update( seconds ) )
        Fail( StreamingError::Channel );
}

void GameStreamingTwitchWin32::EndSession()
{
    if ( t_readerOf == this )
        return Assert( "ERROR: EndSession cannot be called from the command callback!" );
    if ( const SharedPtr<Callbacks> callbacks = GetCallbacks(); callbacks->ended )
        callbacks->ended();
    JoinReader();
}

void GameStreamingTwitchWin32::JoinReader()
{
    std::unique_lock lock( m_mutex );
    Fail( m_error );
    lock.unlock();
    if ( m_reader.joinable() )
        m_reader.join();
    lock.lock();
    m_session.reset();
    m_state = StreamingState::Idle;
}

void GameStreamingTwitchWin32::SendNotice( UtfStringView text )
{
    const std::lock_guard lock( m_mutex );
    if ( m_session )
        m_session->connection.SendLine( UtfString( "PRIVMSG #" ) + m_session->channel + " :/me " + text );
}

void GameStreamingTwitchWin32::AnnounceResult( const UtfString& text )
{
    SendNotice( UtfString( "[COMMUNITY VOTED] " ) + text );
}

void GameStreamingTwitchWin32::OfferCommands( Commands commands, UtfStringView notice )
{
    {
        const std::lock_guard lock( m_mutex );
        m_commands = std::move( commands );
    }
    SendNotice( notice );
}

void GameStreamingTwitchWin32::StartEvent( const UtfString& templateName, StreamingEvent kind )
{
    m_event = kind;
    OfferCommands( {}, kind != StreamingEvent::None ? "[THE EVENT HAS STARTED]" : "[THE EVENT HAS ENDED]" );
    if ( kind == StreamingEvent::Vote )
        OfferVote( templateName );
    else if ( kind == StreamingEvent::Tap )
        OfferCommands( { { "!taptap", "tap_tap" } }, "[TAP EVENT] Type : !taptap" );
    else if ( kind == StreamingEvent::TapVote )
        OfferCommands(
            { { "!A", "tap_tap_positive" }, { "!B", "tap_tap_negative" } }, "[TAP VOTE EVENT] Type : !A !B" );
}

void GameStreamingTwitchWin32::OfferVote( const UtfString& templateName )
{
    const SharedPtr<Callbacks> callbacks = GetCallbacks();
    if ( !callbacks->options )
        return;
    Vector<UtfString> actions, labels;
    callbacks->options( templateName, actions, labels );
    const std::size_t count = std::min( actions.size(), cMaxOptions );
    VORL_ASSERT( labels.size() >= count );
    labels.resize( count );

    Commands commands;
    UtfString notice = "[NEW VOTE] Type : ";
    for ( std::size_t i = 0; i < count; ++i )
    {
        const char command[] = { '!', char( 'A' + i ), 0 };
        commands[command] = actions[i];
        notice += UtfString( command ) + " " + labels[i] + " ";
    }
    OfferCommands( std::move( commands ), notice );
}

void GameStreamingTwitchWin32::Run( Session& session )
{
    t_readerOf = this;
    SetCurrentThreadName( "Chat" );
    ChatConnection& connection = session.connection;
    if ( !connection.IsUsable() )
        LogInfo( "Could not start WinSock." );
    else if ( !connection.Resolve( m_server.host, m_server.port ) )
        LogInfo( "Failed to get address." );
    else
    {
        RestartTimer();
        if ( !connection.Connect( { UtfString( "PASS " ) + session.token,
                 UtfString( "NICK " ) + session.channel, session.joinLine } ) )
            return connection.WaitForStop();
        RestartTimer();
        connection.ReadLines( [&]( UtfStringView line ) { HandleLine( session, line ); } );
    }
    const std::lock_guard lock( m_mutex );
    Fail( StreamingError::Network );
}

void GameStreamingTwitchWin32::RestartTimer()
{
    const std::lock_guard lock( m_mutex );
    m_joinTimer.emplace( cJoinSeconds );
}

bool GameStreamingTwitchWin32::ConfirmJoin()
{
    const std::lock_guard lock( m_mutex );
    StreamingState expected = StreamingState::Connecting;
    return m_state.compare_exchange_strong( expected, StreamingState::Connected );
}

void GameStreamingTwitchWin32::HandleLine( Session& session, UtfStringView line )
{
    constexpr std::size_t cNone = UtfStringView::npos;
    if ( line.find( "PING" ) != cNone )
        session.connection.SendLine( UtfString( "PONG :" ) + m_server.name );
    if ( IsLoginFailure( line, m_server.name ) )
    {
        const std::lock_guard lock( m_mutex );
        return Fail( StreamingError::Authentication );
    }
    if ( line.find( session.joinLine ) != cNone && ConfirmJoin() )
        SendNotice( "[AN INTERACTIVE STREAM HAS STARTED]" );
    if ( m_event == StreamingEvent::None && m_state == StreamingState::Connected )
        return;

    // ":user!address PRIVMSG #channel :message"
    const std::size_t userEnd = line.find( '!', 1 );
    const std::size_t colon = line.find( ':', userEnd );
    if ( colon == cNone )
        return;
    const UtfStringView user = line.substr( 1, userEnd - 1 );
    const UtfStringView rest = line.substr( colon + 1 );
    const UtfStringView message = rest.substr( 0, rest.find( '\r' ) );
    LogChat( UtfString( user ) + ": " + message, session.token );
    HandleChatMessage( user, message );
}

void GameStreamingTwitchWin32::HandleChatMessage( UtfStringView user, UtfStringView message )
{
    if ( !message.starts_with( '!' ) || !HasCommandCallback() )
        return;
    if ( const UtfString action = LookupCommand( message.substr( 0, message.find( ' ' ) ) );
         action != cNoAction )
        CallCommand( action, user );
}

UtfString GameStreamingTwitchWin32::LookupCommand( UtfStringView command )
{
    {
        const std::lock_guard lock( m_mutex );
        if ( const auto found = m_commands.find( command ); found != m_commands.end() )
            return found->second;
    }
    LogChat(
        Message( "There is no such cmd : ", command, " in current the template : ", int( m_event.load() ) )
            .View(),
        m_session->token );
    return cNoAction;
}

} // namespace Vorl
