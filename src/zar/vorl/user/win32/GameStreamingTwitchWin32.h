#pragma once

#include <thread>

#include <vorl/base/Timer.h>
#include <vorl/user/GameStreaming.h>

namespace Vorl
{

class ChatConnection;

struct ChatServer
{
    UtfString host = "irc.chat.twitch.tv";
    std::uint16_t port = 6667;
    UtfString name = "tmi.twitch.tv"; ///< what it calls itself in its notices
};

/// Streaming over the chat of a Twitch channel: events are announced there, and viewers answer with commands
/// such as "!A". A session has a thread of its own that connects and reads. The connection is not encrypted.
class GameStreamingTwitchWin32 final : public GameStreaming
{
public:
    explicit GameStreamingTwitchWin32( ChatServer server = {} );

    /// Ends a session without its callback.
    ~GameStreamingTwitchWin32() override;

    /// Stops a session that takes three seconds to connect, or three more to join.
    void Update( float seconds ) override;

    void StartSession( const GameStreamingSessionDesc& desc ) override;
    void EndSession() override;
    void StartEvent( const UtfString& templateName, StreamingEvent kind ) override;
    void AnnounceResult( const UtfString& text ) override;

    void SetNamedValue( const UtfString&, float ) override {}

private:
    struct Session;

    /// Chat commands, and the actions that they stand for.
    using Commands = Map<UtfString, UtfString>;

    /// Stops the session with an error, unless it has stopped already. The mutex is held.
    void Fail( StreamingError error );
    void JoinReader();
    void SendNotice( UtfStringView text );
    void OfferCommands( Commands commands, UtfStringView notice );
    void OfferVote( const UtfString& templateName );

    // On the session's thread.
    void Run( Session& session );
    void RestartTimer();
    void HandleLine( Session& session, UtfStringView line );
    bool ConfirmJoin();
    void HandleChatMessage( UtfStringView user, UtfStringView message );
    UtfString LookupCommand( UtfStringView command );

    const ChatServer m_server;
    std::thread m_reader;

    std::mutex m_mutex; ///< for what follows, and for changes of the state while the reader runs
    UniquePtr<Session> m_session;
    Optional<Timer> m_joinTimer; ///< none during the look-up of the server's name
    std::atomic<StreamingEvent> m_event = StreamingEvent::None;
    Commands m_commands;
};

} // namespace Vorl
