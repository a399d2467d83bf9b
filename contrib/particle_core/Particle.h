#pragma once

#include <contrib/particle_core/ParticleData.h>

namespace ParticleCore
{

class ParticleEmitter;

enum class ParticleKind : std::uint8_t
{
    Visual,
    Technique,
    Emitter,
    Affector,
    System
};

/// Whatever can be emitted: a handle on the records that hold its place, its motion and its time to live.
class Particle
{
public:
    virtual ~Particle() = default;

    /// When its emitter has set it up.
    virtual void prepareForEmission();
    virtual void prepareForExpiration( ParticleTechnique& technique, float seconds );

    bool isEnabled() const { return enabled; }

    /// What is set first is also what it begins with at each start.
    virtual void setEnabled( bool on );

    /// Runs its behaviours.
    virtual void process( ParticleTechnique& technique, float seconds );

    HotRecord* hot = nullptr;
    ColdRecord* cold = nullptr;
    ParticleEmitter* sourceEmitter = nullptr;
    std::uint16_t emitterLife = 0; ///< of its emitter, which may have been emitted anew since
    ParticleKind kind = ParticleKind::Visual;
    bool enabled = true;
    bool initiallyEnabled = true;
    bool markedForEmission = true; ///< it is emitted, or the pattern of those that are
    bool frozen = false;           ///< it does not move
    bool justEmitted = false;      ///< it has not had a step yet
    bool expired = false;
    bool lowCostToggle = true; ///< those of low-cost emitters are affected in every other step

private:
    bool m_hasBeenSet = false;
};

/// What a renderer shows. Its records lie in the data block of its pool.
class VisualParticle final : public Particle
{
};

/// An emitter, affector, technique or system, as a particle: it has records of its own.
class PseudoParticle : public Particle
{
public:
    explicit PseudoParticle( ParticleKind ownKind );
    PseudoParticle( const PseudoParticle& other );
    PseudoParticle& operator=( const PseudoParticle& other );

    HotRecord ownHot; ///< unless it is emitted, its position is that within its parent
    ColdRecord ownCold;
};

} // namespace ParticleCore
