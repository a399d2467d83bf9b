#include <contrib/particle_core/Affectors.h>

#include <algorithm>

#include <contrib/particle_core/FileForm.h>
#include <contrib/particle_core/ParticleSystem.h>

namespace ParticleCore
{

static const bool s_filed = Vorl::FileTypes<ForceAffector, ColourAffector, ColourAffector::TimeColour,
    ScaleAffector, VelocityMatchingAffector>();

void ForceAffector::Describe( Vorl::TypeBuilder<ForceAffector>& type )
{
    type.Base<ParticleAffector>();
    addAttribute( type, "force_vector", "metres a second, gained in each second: `0 -9.8 0` is gravity",
        &ForceAffector::force );
}

void ForceAffector::onStart()
{
    ParticleAffector::onStart();
    m_latestStep = 0;
    m_hasActed = false;
}

void ForceAffector::setUpParticle( Particle& particle, float seconds, float age )
{
    if ( isExcluded( particle ) )
        return;
    const float stillToCome = m_hasActed ? 0 : getTimeBetweenMiddles( seconds );
    particle.hot->direction += force * ( age - seconds / 2 - stillToCome );
    particle.hot->position += force * ( age * age / 2 * parentTechnique->getParentSystem()->scaleVelocity );
}

void ForceAffector::beforeFirstParticle( ParticleTechnique&, Particle&, float seconds )
{
    m_force = {};
    if ( !( seconds > 0 ) )
        return; // frames in which time stands still lie within one step
    m_force = force * ( getTimeBetweenMiddles( seconds ) / seconds );
    m_latestStep = seconds;
    m_hasActed = true;
}

void ColourAffector::TimeColour::Describe( Vorl::TypeBuilder<TimeColour>& type )
{
    addAttribute( type, "on_time", "from 0, the birth of a particle, to 1, its end", &TimeColour::time );
    addAttribute( type, "colour", &TimeColour::colour );
}

void ColourAffector::Describe( Vorl::TypeBuilder<ColourAffector>& type )
{
    type.Base<ParticleAffector>();
    addAttribute( type, "time_colour", &ColourAffector::colours );
    addAttribute(
        type, "multiply", "with the colour that the particle began with", &ColourAffector::multiplies );
}

void ColourAffector::prepare( ParticleTechnique& )
{
    std::stable_sort( colours.begin(), colours.end(),
        []( const TimeColour& a, const TimeColour& b ) { return a.time < b.time; } );
    m_stretches.clear();
    if ( colours.empty() )
        return;
    m_stretches.push_back( { colours.back().time, colours.back().colour } );
    for ( std::size_t index = colours.size() - 1; index--; )
        if ( const TimeColour& from = colours[index], &to = colours[index + 1]; from.time < to.time )
        {
            const Colour slope = ( to.colour - from.colour ) * ( 1 / ( to.time - from.time ) );
            m_stretches.push_back( { from.time, from.colour - slope * from.time, slope } );
        }
    m_stretches.push_back( { -INFINITY, colours.front().colour } );
}

void ColourAffector::setUpParticle( Particle& particle, float, float )
{
    if ( !isExcluded( particle ) )
        affect( *parentTechnique, particle, *particle.hot, 0 );
}

void ScaleAffector::Describe( Vorl::TypeBuilder<ScaleAffector>& type )
{
    type.Base<ParticleAffector>();
    addAttribute( type, "xyz_scale", "metres that all sides grow in a second", &ScaleAffector::evenGrowth );
    addAttribute( type, "x_scale", "the same for one side", &ScaleAffector::growth, &Vector3::x );
    addAttribute( type, "y_scale", &ScaleAffector::growth, &Vector3::y );
    addAttribute( type, "z_scale", &ScaleAffector::growth, &Vector3::z );
}

void VelocityMatchingAffector::Describe( Vorl::TypeBuilder<VelocityMatchingAffector>& type )
{
    type.Base<ParticleAffector>();
    addAttribute( type, "radius", "each particle takes over the way of those so near",
        &VelocityMatchingAffector::radius );
}

void VelocityMatchingAffector::affect(
    ParticleTechnique& technique, Particle& particle, HotRecord& own, float seconds ) const
{
    Vector3 sum;
    float count = 0;
    for ( const Particle* other : technique.getSpatialHashTable()->getCell( own.position ) )
        if ( const Vector3 offset = other->hot->position - own.position;
             other != &particle && !other->expired && Dot( offset, offset ) <= radius * radius )
        {
            sum += other->hot->direction;
            ++count;
        }
    if ( count > 0 )
        own.direction += ( sum / count - own.direction ) * std::min( seconds, 1.0f );
}

} // namespace ParticleCore
