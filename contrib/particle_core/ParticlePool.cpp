#include <contrib/particle_core/ParticlePool.h>

#include <contrib/particle_core/ParticleSystem.h>

namespace ParticleCore
{

void ParticlePool::makeRoom( std::size_t count, const ComponentList<ParticleBehaviour>& behaviours )
{
    m_behaviours = behaviours;
    if ( count <= m_room )
        return;
    m_room = count;
    m_data.hot.reserve( count );
    m_data.cold.reserve( count );
    m_particles.reserve( count );
    for ( std::size_t index = 0; index < m_particles.size(); ++index )
    {
        m_particles[index].hot = &m_data.hot[index];
        m_particles[index].cold = &m_data.cold[index];
    }
}

VisualParticle* ParticlePool::takeVisualParticle()
{
    if ( m_liveCount == m_room )
        return nullptr;
    if ( m_liveCount == m_particles.size() )
    {
        VisualParticle& made = m_particles.emplace_back();
        made.hot = &m_data.hot.emplace_back();
        made.cold = &m_data.cold.emplace_back( ColdRecord{ .behaviours = m_behaviours } );
    }
    return &m_particles[m_liveCount++];
}

Particle* ParticlePool::takeParticle( ParticleKind kind, Vorl::StringHash name )
{
    switch ( kind )
    {
    case ParticleKind::Visual:
        return takeVisualParticle();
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
    m_liveCount = m_room = 0;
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
    return m_room + emitters.size() + techniques.size() + affectors.size() + systems.size();
}

} // namespace ParticleCore
