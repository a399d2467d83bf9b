#include <contrib/particle_core/Particle.h>

#include <utility>

namespace ParticleCore
{

void Particle::prepareForEmission()
{
    justEmitted = true;
    expired = frozen = false;
}

void Particle::prepareForExpiration( ParticleTechnique& technique, float seconds )
{
    for ( const UniquePtr<ParticleBehaviour>& behaviour : cold->behaviours )
        behaviour->initForExpiration( technique, *this, seconds );
}

void Particle::setEnabled( bool on )
{
    enabled = on;
    if ( !std::exchange( m_hasBeenSet, true ) )
        initiallyEnabled = on;
}

void Particle::process( ParticleTechnique& technique, float seconds )
{
    for ( const UniquePtr<ParticleBehaviour>& behaviour : cold->behaviours )
        behaviour->process( technique, *this, seconds );
}

PseudoParticle::PseudoParticle( ParticleKind ownKind )
{
    hot = &ownHot;
    cold = &ownCold;
    kind = ownKind;
    markedForEmission = false;
}

PseudoParticle::PseudoParticle( const PseudoParticle& other )
    : Particle()
{
    *this = other;
}

PseudoParticle& PseudoParticle::operator=( const PseudoParticle& other )
{
    Particle::operator=( other );
    hot = &( ownHot = other.ownHot );
    cold = &( ownCold = other.ownCold );
    return *this;
}

} // namespace ParticleCore
