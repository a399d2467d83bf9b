#include <contrib/particle_core/ParticleEmitter.h>

#include <algorithm>

#include <contrib/particle_core/FileForm.h>
#include <contrib/particle_core/ParticleSystem.h>

namespace ParticleCore
{

using Vorl::RandomFloat;
using Vorl::Math::Degree;

namespace
{

constexpr std::size_t cLowCostDirections = 30;

const bool s_filed = Vorl::FileTypes<ParticleEmitter, ParticleEmitter::Emits>();

/// The name stands under the key of its kind.
bool serializeEmits( Vorl::SerializationArchive& archive, ParticleEmitter::Emits& emits )
{
    constexpr Key cKeys[] = {
        "visual_particle", "technique_particle", "emitter_particle", "affector_particle", "system_particle" };
    for ( const Key& key : cKeys )
    {
        const auto kind = ParticleKind( &key - cKeys );
        UtfString name = kind == emits.kind && !archive.IsLoading() ? emits.name : UtfString();
        if ( !archive.IsText() || archive.IsLoading() || !name.empty() )
            archive.Serialize( key.name, name );
        if ( !name.empty() )
            emits = { kind, name };
    }
    return false; // the archive goes on, and so tells of the keys that are left over
}

} // namespace

void ParticleEmitter::Emits::Describe( Vorl::TypeBuilder<Emits>& type )
{
    type.Serializer<&serializeEmits>();
}

void ParticleEmitter::Describe( Vorl::TypeBuilder<ParticleEmitter>& type )
{
    using Emitter = ParticleEmitter;
    type.RestIsRunTime();
    addAttribute( type, "alias", "by which others emit it or leave it out", &Emitter::name );
    addAttribute( type, "enabled", &Emitter::initiallyEnabled );
    addAttribute( type, "position", "relative to the technique", &Emitter::ownHot, &HotRecord::position );
    addAttribute( type, "emits", "without it the particles that one sees", &Emitter::emits );
    addAttribute( type, "emission_rate", "particles a second, or with `force_emission` at once",
        &Emitter::emissionRate );
    addAttribute( type, "force_emission",
        "1 makes a burst: `emission_rate` particles at the start, and again with each repetition",
        &Emitter::forceEmission );
    addAttribute( type, "duration", "so long it emits; 0 is without end", &Emitter::duration );
    addAttribute(
        type, "repeat_delay", "above 0 it begins again, so long after `duration`", &Emitter::repeatDelay );
    addAttribute( type, "direction", "it turns with the effect", &Emitter::direction );
    addAttribute( type, "angle", "degrees that particles stray from the direction, up to 180 for all ways",
        &Emitter::angle );
    addAttribute( type, "velocity", "metres a second", &Emitter::velocity );
    addAttribute( type, "time_to_live", "of each particle", &Emitter::timeToLive );
    addAttribute( type, "all_particle_dimensions", "their size in metres, in place of that of the technique",
        &Emitter::size );
    addAttribute( type, "particle_width", &Emitter::width );
    addAttribute( type, "particle_height", &Emitter::height );
    addAttribute( type, "particle_depth", &Emitter::depth );
    addAttribute( type, "colour", "red, green, blue and alpha, from 0 to 1", &Emitter::colour );
    addAttribute( type, "start_colour_range",
        "with the next one, colours between which each particle gets its own", &Emitter::startColourRange );
    addAttribute( type, "end_colour_range", &Emitter::endColourRange );
    addAttribute( type, "keep_local", "its particles move along with it", &Emitter::keepLocal );
    addAttribute( type, "simple", "cheaper: affectors reach its particles in every other step only",
        &Emitter::lowCost );
}

Vector3 ParticleEmitter::worldPosition() const
{
    if ( markedForEmission )
        return hot->position;
    return parentTechnique->getLatestPosition() + parentTechnique->toWorldOffset( hot->position );
}

void ParticleEmitter::measureDisplacement()
{
    const Vector3 position = worldPosition();
    displacement = position - std::exchange( m_latestPosition, position );
}

void ParticleEmitter::onStart()
{
    enabled = initiallyEnabled;
    m_time = m_due = 0;
    m_hasForced = false;
    displacement = {};
    m_latestPosition = worldPosition();
}

void ParticleEmitter::prepareForEmission()
{
    PseudoParticle::prepareForEmission();
    ++lives;
    onStart();
}

std::uint16_t ParticleEmitter::particlesToEmit( float seconds )
{
    if ( !enabled )
        return 0;
    const float period = repeatDelay > 0 && ( duration > 0 || forceEmission ) ? duration + repeatDelay : 0;
    if ( period > 0 && m_time >= period )
    {
        m_time = std::fmod( m_time, period );
        m_hasForced = false;
    }
    float active = duration > 0 ? std::clamp( duration - m_time, 0.0f, std::max( seconds, 0.0f ) ) : seconds;
    float bursts = !std::exchange( m_hasForced, true );
    m_time += seconds;
    if ( period > 0 && m_time > period ) // a long step has several
    {
        const float repeats = std::ceil( m_time / period ) - 1;
        m_time = std::max( m_time - repeats * period, 0.0f );
        active += ( repeats - 1 ) * duration + std::min( m_time, duration );
        bursts += repeats;
    }
    const float due = m_due + emissionRate * emissionMultiplier * ( forceEmission ? bursts : active );
    const float whole = due > 0 ? std::floor( std::min( due, 65535.0f ) ) : 0;
    m_due = due - whole < 1 && due > 0 ? due - whole : 0;
    return std::uint16_t( whole );
}

Vector3 ParticleEmitter::drawDirection() const
{
    const Vector3 axis = direction.Normalized();
    const float degrees = angle.isFixed() ? RandomFloat( 0, angle.min ) : angle.draw();
    if ( degrees == 0 || axis == Vector3() )
        return axis;
    const Vector3 up =
        RotateVector( Quaternion::FromAxis( axis, Degree{ RandomFloat( 0, 360 ) } ), Perpendicular( axis ) );
    return RotateVector( Quaternion::FromAxis( up.Normalized(), Degree{ degrees } ), axis );
}

void ParticleEmitter::prepareLowCost()
{
    m_directions.resize( cLowCostDirections );
    std::generate( m_directions.begin(), m_directions.end(), [this] { return drawDirection(); } );
}

void ParticleEmitter::setUpParticle( Particle& particle )
{
    HotRecord& record = *particle.hot;
    ColdRecord& rest = *particle.cold;
    record.position = worldPosition() + parentTechnique->toWorldOffset( drawOffset() );
    record.direction =
        ( m_directions.empty() ? drawDirection() : m_directions[m_nextDirection++ % m_directions.size()] ) *
        velocity.draw();
    record.timeToLive = record.fullTimeToLive = timeToLive.draw();

    const bool hasRange = startColourRange != Colour() || endColourRange != Colour();
    record.colour = rest.initialColour =
        hasRange ? startColourRange + ( endColourRange - startColourRange ) * RandomFloat( 0, 1 ) : colour;

    const float all = size.draw();
    const auto choose = [all]( const Range& own, float usual ) {
        return all > 0 ? all : own.max > 0 ? own.draw() : usual;
    };
    const Vector3 usual = parentTechnique->getDefaultDimensions();
    rest.dimensions = { choose( width, usual.x ), choose( height, usual.y ), choose( depth, usual.z ) };
}

} // namespace ParticleCore
