#pragma once

#include <span>

#include <contrib/particle_core/ParticleEmitter.h>

namespace ParticleCore
{

/// The particles that the affectors of a step act on.
struct AffectedParticles
{
    std::span<VisualParticle> row;     ///< but for those that expire in it
    std::span<Particle* const> picked; ///< all of these
};

/// Acts on the living particles of a technique in each step. The kinds (Affectors.h) derive from AffectorOf.
class ParticleAffector
    : public Vorl::SelfAware<ParticleAffector>
    , public PseudoParticle
{
public:
    static constexpr const char* cKind = "Affector";

    ParticleAffector()
        : PseudoParticle( ParticleKind::Affector )
    {
    }

    virtual void prepare( ParticleTechnique& ) {}

    virtual void tearDown( ParticleTechnique& ) {}

    virtual void onStart() { enabled = initiallyEnabled; }

    virtual void onStop() {}

    virtual void onResume() {}

    virtual void onRescale( const Vector3& /*scale*/ ) {}

    virtual void preProcess( ParticleTechnique&, float /*seconds*/ ) {}

    /// Once in a step, for all that it affects in that.
    virtual void beforeFirstParticle( ParticleTechnique&, Particle&, float /*seconds*/ ) {}

    /// It has been emitted in the step under way, which lasts so long, and is of that age at the end of it.
    virtual void setUpParticle( Particle&, float /*seconds*/, float /*age*/ ) {}

    virtual void postProcess( ParticleTechnique&, float /*seconds*/ ) {}

    /// Affects those of the particles that it does not pass over.
    virtual void affectAll( ParticleTechnique& technique, AffectedParticles particles, float seconds ) = 0;

    /// Whether its technique has to keep a spatial hash for it.
    virtual bool readsSpatialHash() const { return false; }

    void prepareForEmission() override;

    static void Describe( Vorl::TypeBuilder<ParticleAffector>& type );

    UtfString name;
    Vector<UtfString> excludedEmitters; ///< it passes over their particles

    ParticleTechnique* parentTechnique = nullptr;
    float updateScale = 1; ///< 2 while it affects those that have left out the step before

protected:
    bool isExcluded( const Particle& particle ) const;
};

/// The base of an affector that has `void affect( ParticleTechnique&, Particle&, HotRecord&, float seconds )`. That is
/// called directly, with the step multiplied by the update scale. Most need only the record, and so never load the
/// particle.
template<class Self>
class AffectorOf : public Vorl::SelfAware<Self, ParticleAffector>
{
    [[gnu::flatten]] void affectAll(
        ParticleTechnique& technique, AffectedParticles particles, float seconds ) final
    {
        Self& self = static_cast<Self&>( *this );
        const float step = seconds * this->updateScale;
        const bool takesAll = this->excludedEmitters.empty();
        HotRecord* record = particles.row.empty() ? nullptr : particles.row.front().hot;
        for ( Particle& particle : particles.row )
            if ( HotRecord& own = *record++;
                 !own.expiresIn( seconds ) && ( takesAll || !this->isExcluded( particle ) ) )
                self.affect( technique, particle, own, step );
        for ( Particle* particle : particles.picked )
            if ( particle != this && ( takesAll || !this->isExcluded( *particle ) ) )
                self.affect( technique, *particle, *particle->hot, step );
    }
};

} // namespace ParticleCore
