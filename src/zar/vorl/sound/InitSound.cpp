#include <vorl/sound/InitSound.h>

#include <vorl/application/ApplicationAbstract.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/sound/SoundLibrary.h>
#include <vorl/sound/detail/AudioNull.h>
#include <vorl/sound/detail/SoundLog.h>
#include <vorl/sound/detail/xaudio2/AudioXAudio2.h>
#include <vorl/vfs/Vfs.h>

namespace Vorl
{

namespace
{

UniquePtr<AudioAbstract> CreateDevice( const AudioInitDesc& desc )
{
    SoundLog( "Sound is ", desc.soundEnabled ? "enabled" : "disabled" );
    if ( desc.soundEnabled )
    {
        UniquePtr<AudioAbstract> audio = MakeUnique<AudioXAudio2>( GetVfs() );
        const std::int32_t error = audio->Initialize( desc );
        if ( error == 0 )
            return audio;
        Assert( Message( "ERROR: Audio::Initialize failed with error=", error ) );
    }
    UniquePtr<AudioAbstract> audio = MakeUnique<AudioNull>( GetVfs() );
    audio->Initialize( desc );
    return audio;
}

class SoundModule final : public ApplicationModule
{
public:
    explicit SoundModule( const AudioInitDesc& desc )
        : m_audio( CreateDevice( desc ) )
        , m_library( MakeUnique<SoundLibrary>( *m_audio ) )
    {
    }

    ~SoundModule() override
    {
        m_library->ShutdownSounds();
        m_library.reset();
        m_audio->Shutdown();
    }

    void Update( float seconds ) override
    {
        const ProfilerScope zone( "Audio" );
        m_audio->OnTick( seconds );
        m_library->Update( seconds );
    }

private:
    UniquePtr<AudioAbstract> m_audio;
    UniquePtr<SoundLibrary> m_library;
};

const bool s_filed = FileApplicationModule( ApplicationPlace::Sound,
    []() -> UniquePtr<ApplicationModule> { return MakeUnique<SoundModule>( AudioInitDesc{} ); } );

} // namespace

void InitSound( const AudioInitDesc& desc )
{
    ApplicationAbstract* application = ApplicationAbstract::Instance();
    VORL_ASSERT( application );
    if ( !application )
        return;
    application->SetModule( ApplicationPlace::Sound, nullptr ); // one device at a time
    application->SetModule( ApplicationPlace::Sound, MakeUnique<SoundModule>( desc ) );
}

} // namespace Vorl
