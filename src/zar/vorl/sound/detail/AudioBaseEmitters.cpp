#include <vorl/sound/detail/AudioBase.h>

#include <cmath>

#include <vorl/base/EraseIf.h>
#include <vorl/base/StringFormat.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/sound/AudioSource.h>
#include <vorl/sound/SoundLibrary.h>
#include <vorl/sound/detail/AudioEmitter.h>
#include <vorl/sound/detail/AudioVoice.h>
#include <vorl/sound/detail/DistanceCurve.h>

namespace Vorl
{

namespace
{

float ToDecibels( float gain )
{
    return 20 * std::log10( gain );
}

UtfString ToText( const Math::Vector3& position )
{
    return StringFormat( "(%.1f; %.1f; %.1f)", position.x, position.y, position.z );
}

} // namespace

SharedPtr<AudioEmitter> AudioBase::AddEmitter( std::uint32_t& id )
{
    SharedPtr<AudioEmitter> emitter = CreateEmitter();
    if ( emitter )
    {
        while ( !m_emitters.emplace( ++m_lastEmitterId, emitter ).second )
            continue;
        id = m_lastEmitterId;
    }
    return emitter;
}

void AudioBase::RemoveDeadEmitters()
{
    const ProfilerScope zone( "RemoveDeadEmitters" );
    for ( auto entry = m_emitters.begin(); entry != m_emitters.end(); )
    {
        auto& sources = entry->second->sources;
        EraseIf( sources, &AudioSource::IsStopped );
        entry = entry->second->released && sources.empty() ? m_emitters.erase( entry ) : std::next( entry );
    }
}

void AudioBase::Audio3dSync()
{
    const ProfilerScope zone( "Audio3dSync" );
    if ( m_dumpsSpatialState && IsLoggingEnabled() )
        DumpSpatialState();
    for ( const auto& [id, emitter] : m_emitters )
        for ( const SharedPtr<AudioSource>& source : emitter->sources )
            if ( AudioVoice* voice = source->GetChannel().get() )
            {
                ComputeSpatialMatrix( *voice, *emitter );
                voice->ApplyOutputMatrix();
            }
}

void AudioBase::Sync3dSource( const AudioEmitter& emitter, AudioSource& source )
{
    if ( !source.IsChannelAssigned() &&
         !AssignChannel( source, SoundLibrary::s_effectsSubmix, AudioVoice::cPlaced ) )
        return;
    if ( !m_spatialMix.listeners.empty() )
        ComputeSpatialMatrix( *source.GetChannel(), emitter );
    source.GetChannel()->ApplyOutputMatrix();
}

void AudioBase::ComputeSpatialMatrix( AudioVoice& voice, const AudioEmitter& emitter ) const
{
    if ( const auto gains = m_spatialMix.ComputeGains( emitter.position, GetCurve( emitter ) ) )
        voice.SetSpeakerGains( *gains );
}

const DistanceCurve& AudioBase::GetCurve( const AudioEmitter& emitter ) const
{
    return emitter.distanceCurve ? *emitter.distanceCurve : *m_defaultDistanceCurve;
}

void AudioBase::SetMaxDistance( float distance )
{
    m_maxDistance = distance;
    if ( m_distanceCurveFactory )
        m_distanceCurveFactory->SetMaxDistance( distance );
}

void AudioBase::SetDefaultDistanceCurve( float referenceDistance, float rolloffFactor )
{
    if ( DistanceCurveFactory* factory = GetDistanceCurveFactory() )
        if ( const DistanceCurve* curve = factory->GetCurve( referenceDistance, rolloffFactor ) )
            m_defaultDistanceCurve = curve;
}

DistanceCurveFactory* AudioBase::GetDistanceCurveFactory()
{
    VORL_ASSERT( m_distanceCurveFactory );
    return m_distanceCurveFactory.get();
}

void AudioBase::DumpSpatialState() const
{
    const AudioListeners& listeners = m_spatialMix.listeners;
    UtfString text = "Spacial audio debug dump:\n";
    if ( !m_emitters.empty() )
        text += StringFormat( "Emitters count = %d\n", int( m_emitters.size() ) );
    if ( !listeners.empty() )
        text += StringFormat( "Listener position: %s\n", ToText( listeners[0].position ).c_str() );

    for ( const auto& [id, emitter] : m_emitters )
        for ( const SharedPtr<AudioSource>& source : emitter->sources )
        {
            if ( listeners.size() != 1 || !source->IsChannelAssigned() )
                continue;
            const float distance = ( emitter->position - listeners[0].position ).Length();
            const float gain = GetCurve( *emitter ).Evaluate( distance );
            text += StringFormat( "%s %s dist %4.1f volume %.3f (%.1fdB) matrix[] = {",
                source->GetDefinition().name.GetString(), ToText( emitter->position ).c_str(), distance, gain,
                ToDecibels( gain ) );
            for ( const float level : source->GetChannel()->GetOutputMatrix().first( m_spatialMix.channels ) )
                text += StringFormat( " %.3f", level );
            text += StringFormat(
                " } * %.2f (%.1fdB)\n", source->GetVolume(), ToDecibels( source->GetVolume() ) );
        }
    LogWithLocation( text.c_str() );
}

} // namespace Vorl
