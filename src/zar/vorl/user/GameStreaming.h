#pragma once

#include <atomic>
#include <functional>
#include <mutex>

#include <vorl/base/Map.h>
#include <vorl/base/UtfString.h>
#include <vorl/base/Variant.h>
#include <vorl/base/Vector.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/user/UserService.h>

namespace Vorl
{

// What a game's settings hold until the player has filled them in.
inline constexpr char TWITCH_CHANNEL_NAME_NOT_SET[] = "TWITCH_CHANNEL_NAME_NOT_SET";
inline constexpr char TWITCH_TOKEN_NOT_SET[] = "TWITCH_TOKEN_NOT_SET";

// For the game: what stands for no participant and no scene.
inline constexpr char STREAM_PARTICIPANT_INVALID_NAME[] = "STREAM_PARTICIPANT_INVALID_NAME";
inline constexpr char STREAM_SCENE_INVALID_ID[] = "STREAM_SCENE_INVALID_ID";
inline constexpr char STREAM_SCENE_INVALID_NAME[] = "STREAM_SCENE_INVALID_NAME";

enum class StreamingPlatform
{
    None = 0,
    Twitch = 2
};

enum class StreamingState
{
    Idle = 0,
    Connecting = 1,
    Connected = 2,
    Stopped = 3 ///< until EndSession
};

enum class StreamingError
{
    None = 0,
    Channel = 1, ///< not named, or not joined in time
    Authentication = 2,
    Network = 3
};

enum class StreamingEvent
{
    None = 0,
    Vote = 1,
    Tap = 2,
    TapVote = 3
};

struct GameStreamingSessionDesc
{
    UtfString channelName = TWITCH_CHANNEL_NAME_NOT_SET;
    UtfString accessToken = TWITCH_TOKEN_NOT_SET;
};

struct GameStreamingScene
{
    UtfString name;
    UtfString templateName;
};

struct GameStreamingParticipant
{
    std::int32_t id = 0;
    UtfString name;
};

/// Lets the viewers of a stream take part in the game. Every command of theirs reaches the game, which counts:
///
///     streaming.SetCallbacks( countVote, listOptions, {} );
///     streaming.StartSession( { channel, token } );
///     ...
///     streaming.StartEvent( "template_2", StreamingEvent::Vote );
///     ...
///     streaming.AnnounceResult( "Rain" );
class GameStreaming : public UserService
{
public:
    static constexpr std::size_t cMaxOptions = 6;

    /// Runs on the session's own thread. It may start events, announce and set callbacks, but not end the session.
    using CommandCallback = std::function<void( const UtfString& action, const UtfString& user, int value )>;

    /// Lists the actions of a vote, and a label for each.
    using OptionsCallback = std::function<void(
        const UtfString& templateName, Vector<UtfString>& actions, Vector<UtfString>& labels )>;
    using SessionEndedCallback = std::function<void()>;

    virtual void StartSession( const GameStreamingSessionDesc& desc ) = 0;
    virtual void EndSession() = 0;

    /// Takes the place of the event that runs; None only ends that.
    virtual void StartEvent( const UtfString& templateName, StreamingEvent kind ) = 0;
    virtual void AnnounceResult( const UtfString& text ) = 0;
    virtual void SetNamedValue( const UtfString& name, float value ) = 0;

    StreamingPlatform GetPlatform() const { return m_platform; }

    StreamingState GetState() const { return m_state; }

    /// Why the last session stopped; it stays until the next one starts.
    StreamingError GetError() const { return m_error; }

    // Both wait for a command callback that is under way, unless it calls them itself.
    virtual void SetCallbacks( CommandCallback command, OptionsCallback options, SessionEndedCallback ended );
    virtual void ClearCallbacks();

    // Scenes and participants are only kept for the game.
    virtual void AddScene( GameStreamingScene scene );
    virtual void RemoveScene( const UtfString& name );
    virtual void AddParticipant( GameStreamingParticipant participant );
    virtual void RemoveParticipant( std::int32_t id );

    const Map<UtfString, GameStreamingScene>& GetScenes() const { return m_scenes; }

    const Map<std::int32_t, UtfString>& GetParticipants() const { return m_participants; }

protected:
    struct Callbacks
    {
        CommandCallback command;
        OptionsCallback options;
        SessionEndedCallback ended;
    };

    explicit GameStreaming( StreamingPlatform platform );

    /// Those that are set now; they live on while the caller holds them.
    SharedPtr<Callbacks> GetCallbacks() const;

    bool HasCommandCallback() const;

    /// Calls the command callback, and reports what it throws.
    void CallCommand( const UtfString& action, const UtfString& user );

    std::atomic<StreamingState> m_state = StreamingState::Idle;
    std::atomic<StreamingError> m_error = StreamingError::None;

private:
    const StreamingPlatform m_platform;
    Map<UtfString, GameStreamingScene> m_scenes;
    Map<std::int32_t, UtfString> m_participants;

    std::recursive_mutex m_commandMutex; ///< held while the command callback runs
    mutable std::mutex m_callbacksMutex;
    SharedPtr<Callbacks> m_callbacks = MakeShared<Callbacks>();
};

} // namespace Vorl
