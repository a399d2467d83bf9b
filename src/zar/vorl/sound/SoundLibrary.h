#pragma once

#include <optional>

#include <vorl/base/IdString.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/sound/AudioBufferCallback.h>
#include <vorl/sound/AudioListener.h>

namespace Vorl
{

class AudioAbstract;
class MusicPlayerAbstract;
class SoundPerformer;
struct MixModifierDef;
struct SoundDef;
struct SoundGroupDef;

/// The number of one play of a sound; never 0.
using SoundPlayId = std::uint64_t;

/// How a sound is played. All of it may be left out.
struct SoundPlayOptions
{
    SharedPtr<const SoundGroupDef> group;
    float startTime = 0;
    std::optional<Math::Vector3>
        position; ///< without one it has no place, and sounds the same wherever one listens

    /// With either of these the sound is generated: by the callback, or else by its definition's synthesiser.
    std::optional<AudioSynthParameters> parameters;
    SharedPtr<AudioBufferCallbackAbstract> callback;
};

/// What a game plays its sounds through. Requests come from any thread and are carried out in the next Update, in
/// their order. A play that is refused, by a limit or for lack of a voice, is simply over, and what is asked of a play
/// that is over is ignored.
///
///     const SoundPlayId engine = library->PlayAt( definition, position );
///     library->SetPosition( engine, nextPosition );
///     library->Stop( engine );
class SoundLibrary
{
public:
    enum class PlayState
    {
        Queued,
        Begun, ///< also while it is paused
        Over
    };

    /// The device outlives it.
    explicit SoundLibrary( AudioAbstract& audio );
    ~SoundLibrary();

    SoundPlayId Play( SharedPtr<const SoundDef> definition, SoundPlayOptions options );

    SoundPlayId Play(
        SharedPtr<const SoundDef> definition, float startTime = 0, SharedPtr<const SoundGroupDef> group = {} )
    {
        return Play( std::move( definition ), { std::move( group ), startTime } );
    }

    SoundPlayId PlayAt( SharedPtr<const SoundDef> definition, const Math::Vector3& position,
        float startTime = 0, SharedPtr<const SoundGroupDef> group = {} )
    {
        return Play( std::move( definition ), { std::move( group ), startTime, position } );
    }

    /// Generates the sound where its definition names a synthesiser.
    SoundPlayId PlayCustom( SharedPtr<const SoundDef> definition, AudioSynthParameters parameters,
        SharedPtr<const SoundGroupDef> group = {} )
    {
        return Play(
            std::move( definition ), { .group = std::move( group ), .parameters = std::move( parameters ) } );
    }

    void Pause( SoundPlayId id );
    void Resume( SoundPlayId id );
    void Stop( SoundPlayId id );

    /// A factor to the volume of its definition.
    void SetVolume( SoundPlayId id, float volume );

    void SetPosition( SoundPlayId id, const Math::Vector3& position );

    /// Steers one generated sound, or all of one definition.
    void SetParameter( SoundPlayId id, UtfStringView parameter, float value );
    void SetParameter( IdString sound, UtfStringView parameter, float value );

    PlayState GetPlayState( SoundPlayId id ) const;

    /// Without a listener, sounds that have a place are silent.
    void SetListeners( const AudioListeners& listeners, const AudioNearField& nearField = {} );

    /// Has every tick log where the sounds are and how loud.
    void SetSpatialDump( bool enabled );

    /// Answers the handle that stops it.
    std::uint64_t StartMixModifier( SharedPtr<const MixModifierDef> definition, float fadeTime );
    void StopMixModifier( std::uint64_t handle, float fadeTime );

    /// Has a definition's files read ahead, so that its first play does not wait for them.
    void Precache( SharedPtr<const SoundDef> definition );

    // For the main thread.
    AudioAbstract& GetAudio() const;
    MusicPlayerAbstract* GetMusicPlayer() const;

    /// Once a frame, after the device's tick.
    void Update( float seconds );

    /// Stops all sounds, and the music for good.
    void ShutdownSounds();

    /// The numbers of "sfx", "music" and "voiceover" on the device of the latest library.
    static inline std::uint8_t s_effectsSubmix = 0;
    static inline std::uint8_t s_musicSubmix = 0;
    static inline std::uint8_t s_dialogueSubmix = 0;

private:
    UniquePtr<SoundPerformer> m_performer;
};

/// The library, or null while there is none.
SoundLibrary* GetSoundLibrary();

} // namespace Vorl
