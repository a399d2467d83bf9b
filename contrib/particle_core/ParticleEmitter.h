#pragma once

#include <contrib/particle_core/Particle.h>
#include <contrib/particle_core/Range.h>

namespace ParticleCore
{

/// Says when particles come, and how they begin. The kinds (Emitters.h) differ in where they put them.
class ParticleEmitter
    : public Vorl::SelfAware<ParticleEmitter>
    , public PseudoParticle
{
public:
    static constexpr const char* cKind = "Emitter";

    /// What it emits: by default visual particles.
    struct Emits
    {
        ParticleKind kind = ParticleKind::Visual;
        UtfString
            name; ///< of an emitter or affector of its technique, a technique of its system, or a system template

        static void Describe( Vorl::TypeBuilder<Emits>& type );
    };

    ParticleEmitter()
        : PseudoParticle( ParticleKind::Emitter )
    {
    }

    /// Where it is in the world.
    Vector3 worldPosition() const;

    /// Draws the directions that a low-cost emitter takes in turn.
    virtual void prepareLowCost();

    // Called by its technique

    /// How it has moved since the last call.
    void measureDisplacement();

    virtual void prepare( ParticleTechnique& ) {}

    virtual void tearDown( ParticleTechnique& ) {}

    virtual void preProcess( ParticleTechnique&, float /*seconds*/ ) {}

    virtual void postProcess( ParticleTechnique&, float /*seconds*/ ) {}

    virtual std::uint16_t particlesToEmit( float seconds );

    /// Its direction is still to be turned with the system.
    virtual void setUpParticle( Particle& particle );
    virtual void onStart();

    virtual void onStop() {}

    virtual void onResume() {}

    virtual void onRescale( const Vector3& /*scale*/ ) {}

    void prepareForEmission() override;

    static void Describe( Vorl::TypeBuilder<ParticleEmitter>& type );

    UtfString name;
    Emits emits;
    float emissionRate = 10;    ///< in a second
    bool forceEmission = false; ///< so many at once instead, each time it begins
    float duration = 0;         ///< 0 is for ever
    float repeatDelay = 0;      ///< from the end of its duration until it begins again; 0 is never
    Vector3 direction{ 0, 1, 0 };
    Range angle; ///< from the direction, in degrees; a fixed one is the most
    Range velocity{ 1 };
    Range timeToLive{ 3 };
    Range size; ///< of all sides; where it is 0 each has its own, or else the technique's
    Range width;
    Range height;
    Range depth;
    Colour colour{ 1, 1, 1, 1 };
    Colour startColourRange; ///< a colour between these two takes its place, unless both are all 0
    Colour endColourRange;
    bool keepLocal = false; ///< its particles move along with it
    bool lowCost = false;

    ParticleTechnique* parentTechnique = nullptr;
    bool emitsItself = false; ///< directly or through other emitters: once emitted, it could go on for ever
    std::uint16_t lives = 0;  ///< how often it has been emitted
    float emissionMultiplier = 1;
    Vector3 displacement; ///< in the step under way

protected:
    /// Where a particle begins, from the emitter and before scaling.
    virtual Vector3 drawOffset() const { return {}; }

private:
    Vector3 drawDirection() const;

    Vector3 m_latestPosition;
    Vector<Vector3> m_directions;
    std::size_t m_nextDirection = 0;
    float m_time = 0; ///< since it began
    float m_due = 0;  ///< the part of a particle that earlier steps have left over
    bool m_hasForced = false;
};

} // namespace ParticleCore
