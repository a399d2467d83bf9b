#include <vorl/sound/SoundLibrary.h>

#include <vorl/config/ConfigVariable.h>
#include <vorl/sound/AudioAbstract.h>
#include <vorl/sound/MixModifiers.h>
#include <vorl/sound/detail/SoundLog.h>
#include <vorl/sound/detail/SoundPerformer.h>

namespace Vorl
{

// For games, which know when somebody speaks.
static ConfigVariable<float> s_dialogVolumes[] = {
    { "dialog_max_volume_music", 4, 0.15f },
    { "dialog_max_volume_sfx", 4, 0.35f },
};

static constinit std::atomic<SoundLibrary*> s_library = nullptr;

SoundLibrary* GetSoundLibrary()
{
    return s_library;
}

SoundLibrary::SoundLibrary( AudioAbstract& audio )
    : m_performer( MakeUnique<SoundPerformer>( audio ) )
{
    s_effectsSubmix = audio.GetSubmixIndex( "sfx" );
    s_musicSubmix = audio.GetSubmixIndex( "music" );
    s_dialogueSubmix = audio.GetSubmixIndex( "voiceover" );
    if ( IsLoggingEnabled() )
        SoundLog( "Audio submix config: SFX: ", s_effectsSubmix, ", MUSIC: ", s_musicSubmix,
            ", Dialogs: ", s_dialogueSubmix, ", Events: ", audio.GetSubmixIndex( "event" ),
            ", Announcements: ", audio.GetSubmixIndex( "announcement" ) );
    s_library = this;
}

SoundLibrary::~SoundLibrary()
{
    SoundLibrary* self = this;
    s_library.compare_exchange_strong( self, nullptr );
    ShutdownSounds();
    m_performer->manager.Clear();
}

SoundPlayId SoundLibrary::Play( SharedPtr<const SoundDef> definition, SoundPlayOptions options )
{
    return m_performer->EnqueuePlay( std::move( definition ), std::move( options ) );
}

void SoundLibrary::Pause( SoundPlayId id )
{
    m_performer->Enqueue( SourceActionCmd{ id, AudioSource::AUDIO_ACTION_PAUSE } );
}

void SoundLibrary::Resume( SoundPlayId id )
{
    m_performer->Enqueue( SourceActionCmd{ id, AudioSource::AUDIO_ACTION_PLAY } );
}

void SoundLibrary::Stop( SoundPlayId id )
{
    m_performer->Enqueue( SourceActionCmd{ id, AudioSource::AUDIO_ACTION_STOP } );
}

void SoundLibrary::SetVolume( SoundPlayId id, float volume )
{
    m_performer->Enqueue( SetVolumeCmd{ id, volume } );
}

void SoundLibrary::SetPosition( SoundPlayId id, const Math::Vector3& position )
{
    m_performer->Enqueue( SetPositionCmd{ id, position } );
}

void SoundLibrary::SetParameter( SoundPlayId id, UtfStringView parameter, float value )
{
    m_performer->Enqueue( SetParameterCmd{ id, parameter, value } );
}

void SoundLibrary::SetParameter( IdString sound, UtfStringView parameter, float value )
{
    m_performer->Enqueue( SetParameterCmd{ sound, parameter, value } );
}

SoundLibrary::PlayState SoundLibrary::GetPlayState( SoundPlayId id ) const
{
    return m_performer->GetPlayState( id );
}

void SoundLibrary::SetListeners( const AudioListeners& listeners, const AudioNearField& nearField )
{
    m_performer->Enqueue( SetListenersCmd{ listeners, nearField } );
}

void SoundLibrary::SetSpatialDump( bool enabled )
{
    m_performer->Enqueue( SetSpatialDumpCmd{ enabled } );
}

std::uint64_t SoundLibrary::StartMixModifier( SharedPtr<const MixModifierDef> definition, float fadeTime )
{
    const std::uint64_t handle = GetAudio().GetMixModifiers().ReserveHandle();
    m_performer->Enqueue( StartMixModifierCmd{ handle, std::move( definition ), fadeTime } );
    return handle;
}

void SoundLibrary::StopMixModifier( std::uint64_t handle, float fadeTime )
{
    m_performer->Enqueue( StopMixModifierCmd{ handle, fadeTime } );
}

void SoundLibrary::Precache( SharedPtr<const SoundDef> definition )
{
    m_performer->Enqueue( PrecacheCmd{ std::move( definition ) } );
}

AudioAbstract& SoundLibrary::GetAudio() const
{
    return m_performer->audio;
}

MusicPlayerAbstract* SoundLibrary::GetMusicPlayer() const
{
    return &m_performer->musicPlayer;
}

void SoundLibrary::Update( float seconds )
{
    m_performer->Update( seconds );
}

void SoundLibrary::ShutdownSounds()
{
    m_performer->musicPlayer.Detach();
    m_performer->manager.StopAll();
}

} // namespace Vorl
