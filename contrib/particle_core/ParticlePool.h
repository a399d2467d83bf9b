#pragma once

#include <contrib/particle_core/ParticleAffector.h>
#include <contrib/particle_core/PoolMap.h>

namespace ParticleCore
{

class ParticleSystem;

/// All that a technique can emit: emission takes something out, expiry gives it back. Emitted components are made in
/// advance. Of visual particles there is only the room, as most techniques never use their whole quota.
class ParticlePool
{
public:
    ParticlePool() = default;
    ParticlePool( const ParticlePool& ) = delete;
    ParticlePool& operator=( const ParticlePool& ) = delete;

    /// Has room for so many visual particles, or more. Those that are made from now on have copies of the behaviours.
    void makeRoom( std::size_t count, const ComponentList<ParticleBehaviour>& behaviours );

    /// Null when none is free. The name does not count for visual particles.
    Particle* takeParticle( ParticleKind kind, Vorl::StringHash name );

    /// The last living visual particle takes the place of each one that goes.
    void returnExpired();

    /// Destroys all.
    void clear();

    std::span<VisualParticle> getVisualParticles() { return { m_particles.data(), m_liveCount }; }

    std::span<const VisualParticle> getVisualParticles() const { return { m_particles.data(), m_liveCount }; }

    std::size_t getLiveCount() const;

    /// How many there are, living or not.
    std::size_t size() const;

    /// Calls a function with each living emitter, technique, affector and system, as what it is.
    template<class Function>
    void visitLivePseudoParticles( Function&& function ) const
    {
        emitters.visitLive( function );
        techniques.visitLive( function );
        affectors.visitLive( function );
        systems.visitLive( function );
    }

    /// Visits the emitted components after the visual particles.
    template<class Function>
    void visitLive( Function&& function )
    {
        for ( VisualParticle& particle : getVisualParticles() )
            function( particle );
        visitLivePseudoParticles( function );
    }

    // What is emitted goes before its emitters.
    PoolMap<ParticleEmitter> emitters;
    PoolMap<ParticleAffector> affectors;
    PoolMap<ParticleTechnique> techniques;
    PoolMap<ParticleSystem> systems;

private:
    VisualParticle* takeVisualParticle();

    ParticleDataBlock m_data;
    Vector<VisualParticle> m_particles; ///< the living first; each has the records of its own index
    std::size_t m_room = 0;             ///< for so many of them, without any changing its address
    ComponentList<ParticleBehaviour> m_behaviours;
    std::size_t m_liveCount = 0;
};

} // namespace ParticleCore
