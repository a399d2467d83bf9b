#include <vorl/sound/detail/xaudio2/AudioSourceXAudio2.h>

#include <cmath>

#include <vorl/sound/AudioAbstract.h>
#include <vorl/sound/detail/AudioBuffer.h>
#include <vorl/sound/detail/xaudio2/AudioVoiceXAudio2.h>

namespace Vorl
{

using namespace XAudio2;

namespace
{

HRESULT Check(
    HRESULT result, const char* report, std::source_location place = std::source_location::current() )
{
    if ( FAILED( result ) )
        Assert( report, place );
    return result;
}

} // namespace

AudioSourceXAudio2::~AudioSourceXAudio2()
{
    VORL_ASSERT( GetState() == AUDIO_STATE_STOPPED );
    if ( IsChannelAssigned() )
        StopVoice();
}

AudioVoiceXAudio2& AudioSourceXAudio2::GetVoiceXAudio2() const
{
    return static_cast<AudioVoiceXAudio2&>( *GetChannel() );
}

void AudioSourceXAudio2::SetChannel( SharedPtr<AudioVoice> voice )
{
    AudioSource::SetChannel( std::move( voice ) );
    if ( IsChannelAssigned() )
        GetVoiceXAudio2().GetCallback().SetSoundName( GetDefinition().name.GetString() );
}

std::int32_t AudioSourceXAudio2::StartVoice()
{
    HRESULT result = IsStreaming() ? S_OK : SubmitWholeSound();
    if ( SUCCEEDED( result ) )
        result = Check( GetVoiceXAudio2().Start(), "!\"Unable to start source voice!\"" );
    if ( FAILED( result ) )
        GetVoiceXAudio2().GetXVoice().FlushSourceBuffers();
    return result;
}

std::int32_t AudioSourceXAudio2::SubmitWholeSound()
{
    if ( !m_buffer[0] )
        return -1;
    const AudioBuffer& sound = *m_buffer[0];
    std::int64_t startFrame = sound.GetFrameCountForSeconds( m_startTime );
    if ( startFrame >= sound.GetFrameCount() )
    {
        if ( !m_loop )
            return -1;
        startFrame = 0;
    }
    if ( startFrame == 0 )
        m_startTime = 0;

    if ( GetVoiceXAudio2().HasPlayed() )
    {
        if ( !m_silence )
        {
            m_silence = GetAudio().CreateBuffer( GetFormat(), GetFormat().GetSizeForMilliseconds( 1 ) );
            m_silence->FillWithSilence();
        }
        SubmitBuffer( *m_silence, false, false, 0 );
    }
    return SubmitBuffer( sound, true, m_loop, startFrame );
}

std::int32_t AudioSourceXAudio2::StopVoice()
{
    IXAudio2SourceVoice& voice = GetVoiceXAudio2().GetXVoice();
    Check( voice.Stop(), "!\"Unable to stop source voice!\"" );
    return Check( voice.FlushSourceBuffers(), "!\"Unable to flash source buffers!\"" );
}

std::int32_t AudioSourceXAudio2::PauseVoice()
{
    return Check( GetVoiceXAudio2().GetXVoice().Stop(), "!\"Unable to stop(pause) source voice!\"" );
}

std::int32_t AudioSourceXAudio2::ResumeVoice()
{
    return Check( GetVoiceXAudio2().Start(), "!\"Unable to start(resume) source voice!\"" );
}

std::int32_t AudioSourceXAudio2::SubmitBuffer(
    const AudioBuffer& buffer, bool last, bool loop, std::int64_t playBegin )
{
    const XAUDIO2_BUFFER record{ .Flags = last ? XAUDIO2_END_OF_STREAM : 0,
        .AudioBytes = UINT32( buffer.GetLoadedSize() ),
        .pAudioData = buffer.GetData(),
        .PlayBegin = UINT32( playBegin ),
        .LoopCount = loop ? XAUDIO2_LOOP_INFINITE : 0 };
    return Check( GetVoiceXAudio2().GetXVoice().SubmitSourceBuffer( &record ), "Unable to submit buffer!" );
}

void AudioSourceXAudio2::ApplyVolume()
{
    GetVoiceXAudio2().GetXVoice().SetVolume( GetVolume() );
}

void AudioSourceXAudio2::UpdatePosition()
{
    XAUDIO2_VOICE_STATE state;
    GetVoiceXAudio2().GetXVoice().GetState( &state );
    m_position = float( state.SamplesPlayed ) / float( GetFormat().freq ) + m_startTime;
    if ( const float length = GetLength(); length > 0 && m_position > length )
        m_position = m_loop ? std::fmod( m_position, length ) : length;
}

} // namespace Vorl
