#include <contrib/particle_core/ParticlePool.h>

#include <contrib/particle_core/ParticleSystem.h>

namespace ParticleCore
{

void ParticlePool::fillUpTo( std::size_t count, const ComponentList<ParticleBehaviour>& behaviours )
{
    if ( count <= m_particles.size() )
        return;
    m_data.hot.resize( count );
    m_data.cold.resize( count, ColdRecord{ .behaviours = behaviours } );
    m_particles.resize( count );
    for ( std::size_t index = 0; index < count; ++index )
    {
        m_particles[index].hot = &m_data.hot[index];
        m_particles[index].cold = &m_data.cold[index];
    }
}

Particle* ParticlePool::takeParticle( ParticleKind kind, Vorl::StringHash name )
{
    switch ( kind )
    {
    case ParticleKind::Visual:
        return m_liveCount < m_particles.size() ? &m_particles[m_liveCount++] : nullptr;
    case ParticleKind::Technique:
        return techniques.takeElement( name );
    case ParticleKind::Emitter:
        return emitters.takeElement( name );
    case ParticleKind::Affector:
        return affectors.takeElement( name );
    case ParticleKind::System:
        return systems.takeElement( name );
    }
    return nullptr;
}

void ParticlePool::returnExpired()
{
    VisualParticle* const particles = m_particles.data();
    for ( std::size_t index = m_liveCount; index--; )
    {
        if ( !particles[index].expired )
            continue;
        VisualParticle &dead = particles[index], &last = particles[--m_liveCount];
        std::swap( *dead.hot, *last.hot );
        std::swap( *dead.cold, *last.cold );
        std::swap( dead, last );
        std::swap( dead.hot, last.hot );
        std::swap( dead.cold, last.cold );
    }
    emitters.returnExpired();
    techniques.returnExpired();
    affectors.returnExpired();
    systems.returnExpired();
}

void ParticlePool::clear()
{
    m_particles.clear();
    m_data = {};
    m_liveCount = 0;
    systems = {};
    techniques = {};
    affectors = {};
    emitters = {};
}

std::size_t ParticlePool::getLiveCount() const
{
    return m_liveCount + emitters.getLiveCount() + techniques.getLiveCount() + affectors.getLiveCount() +
           systems.getLiveCount();
}

std::size_t ParticlePool::size() const
{
    return m_particles.size() + emitters.size() + techniques.size() + affectors.size() + systems.size();
}

} // namespace ParticleCore
