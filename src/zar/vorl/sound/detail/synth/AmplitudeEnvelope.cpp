#include <vorl/sound/detail/synth/AmplitudeEnvelope.h>

#include <vorl/report/Report.h>
#include <vorl/sound/detail/AudioBuffer.h>

namespace Vorl
{

bool AmplitudeEnvelope::SetParameter( UtfStringView name, float value )
{
    if ( name == cEnabled )
        m_enabled = value > 0;
    else if ( name == cAttack )
        m_attackTime = value;
    else if ( name == cRelease )
        m_releaseTime = value;
    else
        return false;
    return true;
}

void AmplitudeEnvelope::Release()
{
    m_released = true;
    if ( m_stage == Stage::Idle )
        m_stage = Stage::Finished;
}

void AmplitudeEnvelope::Apply( AudioBuffer& buffer )
{
    if ( !m_enabled || buffer.GetFrameCount() == 0 )
        return;
    if ( buffer.GetFormat().channels != 1 || buffer.GetFormat().bitdepth != 16 )
    {
        m_enabled = false;
        return Assert( "Error: invalid channels count, sorry... " );
    }

    if ( m_stage == Stage::Idle )
    {
        m_attackSamples = buffer.GetFrameCountForSeconds( m_attackTime );
        m_releaseSamples = buffer.GetFrameCountForSeconds( m_releaseTime );
        m_stage = Stage::Attack;
    }
    std::int64_t frame = 0;
    if ( m_stage == Stage::Attack && Ramp( buffer, frame, m_attackSamples, 0, 1 ) )
        m_stage = Stage::Sustain;
    if ( m_stage == Stage::Sustain && m_released )
        m_stage = Stage::Release;
    if ( m_stage == Stage::Release && Ramp( buffer, frame, m_releaseSamples, 1, 0 ) )
        m_stage = Stage::Finished;
    if ( m_stage == Stage::Finished )
    {
        buffer.Cut( frame );
        buffer.FillWithSilence();
    }
}

bool AmplitudeEnvelope::Ramp(
    AudioBuffer& buffer, std::int64_t& frame, std::int64_t length, float from, float to )
{
    for ( const std::int64_t end = buffer.GetFrameCount(); frame < end && m_samplesProcessed < length;
          ++frame )
    {
        const float gain = from + ( to - from ) * float( m_samplesProcessed++ ) / float( length );
        buffer.SetSample( frame, buffer.GetSample( frame ) * gain );
    }
    if ( m_samplesProcessed < length )
        return false;
    m_samplesProcessed = 0;
    return true;
}

} // namespace Vorl
