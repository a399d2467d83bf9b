#include <vorl/sound/detail/xaudio2/AudioVoiceXAudio2.h>

#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

using namespace XAudio2;

constexpr float cMaxFrequencyRatio = 8;

void AudioVoiceCallbackXAudio2::OnVoiceError( void*, HRESULT error )
{
    Assert( Message( "VoiceErrror ", error, " sound ", m_soundName.load() ) );
}

AudioVoiceXAudio2::~AudioVoiceXAudio2()
{
    if ( m_voice )
        m_voice->DestroyVoice();
}

bool AudioVoiceXAudio2::Create( IXAudio2& engine, const AudioFormat& format, IXAudio2Voice* output )
{
    const ProfilerScope zone( "Audio.GetOrCreateVoice._CreateVoice.Create" );
    if ( format.datatype != AudioFormat::cPcm )
    {
        VORL_ASSERT( !"Not supported!" );
        return false;
    }
    const WAVEFORMATEX wave{ WAVE_FORMAT_PCM, format.channels, format.freq,
        UINT32( format.GetBytesPerSecond() ), UINT16( format.GetAlignment() ), format.bitdepth, 0 };
    XAUDIO2_SEND_DESCRIPTOR send{ 0, output };
    const XAUDIO2_VOICE_SENDS sends{ 1, &send };
    if ( FAILED( engine.CreateSourceVoice(
             &m_voice, &wave, 0, cMaxFrequencyRatio, &m_callback, output ? &sends : nullptr ) ) )
        VORL_ASSERT( !"Could not create source voice!" );
    return m_voice != nullptr;
}

HRESULT AudioVoiceXAudio2::Start()
{
    const HRESULT result = m_voice->Start();
    m_hasPlayed |= SUCCEEDED( result );
    return result;
}

bool AudioVoiceXAudio2::Setup( const AudioFormat& format )
{
    return SUCCEEDED( m_voice->SetSourceSampleRate( format.freq ) );
}

void AudioVoiceXAudio2::Reset()
{
    m_voice->Stop();
    m_voice->FlushSourceBuffers();
    m_callback.SetSoundName( "" );
}

void AudioVoiceXAudio2::ApplyOutputMatrix()
{
    m_voice->SetOutputMatrix( nullptr, m_channelsIn, m_channelsOut, GetOutputMatrix().data() );
}

} // namespace Vorl
