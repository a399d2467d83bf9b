#pragma once

#include <mutex>

#include <vorl/sound/detail/AudioManager.h>
#include <vorl/sound/detail/MusicPlayerEmulator.h>
#include <vorl/sound/detail/SoundCommands.h>

namespace Vorl
{

struct AudioEmitter;

/// The inside of the SoundLibrary: it takes commands from any thread, carries them out on the main thread, and knows
/// the source and the emitter of each play.
class SoundPerformer
{
public:
    explicit SoundPerformer( AudioAbstract& audio );

    // For any thread.
    SoundPlayId EnqueuePlay( SharedPtr<const SoundDef> definition, SoundPlayOptions options );
    void Enqueue( SoundCommand command );
    SoundLibrary::PlayState GetPlayState( SoundPlayId id ) const;

    void Update( float seconds );

    AudioAbstract& audio;
    AudioManager manager;
    MusicPlayerEmulator musicPlayer;

private:
    struct Instance
    {
        SharedPtr<AudioSource> source;
        SharedPtr<AudioEmitter> emitter; ///< null for a sound without a place
    };

    void Perform( const PlayCmd& command );
    void Perform( const SourceActionCmd& command );
    void Perform( const SetVolumeCmd& command );
    void Perform( const SetPositionCmd& command );
    void Perform( const SetParameterCmd& command );
    void Perform( const SetListenersCmd& command );
    void Perform( const SetSpatialDumpCmd& command );
    void Perform( const StartMixModifierCmd& command );
    void Perform( const StopMixModifierCmd& command );
    void Perform( const PrecacheCmd& command );

    SharedPtr<AudioSource> MakeSource( const PlayCmd& command );
    bool Start( Instance& instance, const SoundPlayOptions& options );
    bool Place( Instance& instance, const Math::Vector3& position, std::uint8_t submix );
    void ForgetStopped();

    /// Null for a play that is over.
    Instance* Find( SoundPlayId id );

    mutable std::mutex m_mutex; ///< guards the next three
    SoundPlayId m_lastPlayId = 0;
    Vector<SoundCommand> m_commands;
    UnorderedMap<SoundPlayId, SoundLibrary::PlayState> m_states; ///< of the plays that are not over

    Vector<SoundCommand> m_performing;
    UnorderedMap<SoundPlayId, Instance> m_instances;
};

} // namespace Vorl
