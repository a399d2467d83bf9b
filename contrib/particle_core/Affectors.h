#pragma once

#include <contrib/particle_core/ParticleAffector.h>

namespace ParticleCore
{

/// Gravity or wind, in the world's space. A particle has the speed of the middle of its latest step: so it flies the
/// same way in short and in long ones.
class ForceAffector final : public AffectorOf<ForceAffector>
{
public:
    void onStart() override;
    void setUpParticle( Particle& particle, float seconds, float age ) override;
    void beforeFirstParticle( ParticleTechnique&, Particle&, float seconds ) override;

    void affect( ParticleTechnique&, Particle&, HotRecord& record, float seconds ) const
    {
        record.direction += m_force * seconds;
    }

    void postProcess( ParticleTechnique&, float ) override { m_hasActed = false; }

    static void Describe( Vorl::TypeBuilder<ForceAffector>& type );

    Vector3 force; ///< the speed that it adds in a second

private:
    /// Of the step before, if there was one, and of one of that length.
    float getTimeBetweenMiddles( float seconds ) const
    {
        return ( ( m_latestStep > 0 ? m_latestStep : seconds ) + seconds ) / 2;
    }

    Vector3 m_force; ///< that gives in the step under way what is gained in that time
    float m_latestStep = 0;
    bool m_hasActed = false; ///< in the step under way
};

/// Takes a particle through colours in the course of its life.
class ColourAffector final : public AffectorOf<ColourAffector>
{
public:
    struct TimeColour
    {
        float time = 0; ///< from 0 at its emission to 1 at its end
        Colour colour{ 1, 1, 1, 1 };

        static void Describe( Vorl::TypeBuilder<TimeColour>& type );
    };

    void prepare( ParticleTechnique& technique ) override;

    /// Not every particle is affected in its first step, and all of them are drawn after it.
    void setUpParticle( Particle& particle, float seconds, float age ) override;

    void affect( ParticleTechnique&, Particle& particle, HotRecord& record, float ) const
    {
        if ( m_stretches.empty() )
            return;
        const float age = record.getAge();
        const Stretch* stretch = m_stretches.data();
        while ( age < stretch->age )
            ++stretch;
        const Colour colour = stretch->base + stretch->slope * age;
        record.colour = multiplies ? colour * particle.cold->initialColour : colour;
    }

    static void Describe( Vorl::TypeBuilder<ColourAffector>& type );

    Vector<TimeColour> colours;
    bool multiplies = false; ///< with the colour that the particle began with

private:
    /// From its age on, the colour is `base + slope * age`.
    struct Stretch
    {
        float age;
        Colour base;
        Colour slope;
    };

    Vector<Stretch> m_stretches; ///< the latest first
};

/// Lets particles grow, or shrink to nothing.
class ScaleAffector final : public AffectorOf<ScaleAffector>
{
public:
    void affect( ParticleTechnique&, Particle& particle, HotRecord& record, float seconds ) const
    {
        // One that comes in the course of the step has been given the time before that on top.
        const float lived = seconds - std::max( record.timeToLive - record.fullTimeToLive, 0.0f );
        Vector3& dimensions = particle.cold->dimensions;
        dimensions = Max( dimensions + ( growth + Vector3( evenGrowth ) ) * lived, Vector3() );
    }

    static void Describe( Vorl::TypeBuilder<ScaleAffector>& type );

    Vector3 growth;       ///< in a second
    float evenGrowth = 0; ///< of all sides, on top of that
};

/// Makes a swarm: each particle takes on the motion of its neighbours in the spatial hash within about a second.
class VelocityMatchingAffector final : public AffectorOf<VelocityMatchingAffector>
{
public:
    bool readsSpatialHash() const override { return true; }

    void affect( ParticleTechnique& technique, Particle& particle, HotRecord& own, float seconds ) const;

    static void Describe( Vorl::TypeBuilder<VelocityMatchingAffector>& type );

    float radius = 1;
};

} // namespace ParticleCore
