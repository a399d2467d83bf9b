#include <contrib/particle_core/ParticleAffector.h>

#include <algorithm>

#include <contrib/particle_core/FileForm.h>

namespace ParticleCore
{

static const bool s_filed = Vorl::FileTypes<ParticleAffector>();

void ParticleAffector::Describe( Vorl::TypeBuilder<ParticleAffector>& type )
{
    type.RestIsRunTime();
    addAttribute( type, "alias", &ParticleAffector::name );
    addAttribute( type, "enabled", &ParticleAffector::initiallyEnabled );
    addAttribute( type, "exclude_emitter", "the `alias` of those whose particles it leaves alone",
        &ParticleAffector::excludedEmitters );
}

void ParticleAffector::prepareForEmission()
{
    PseudoParticle::prepareForEmission();
    onStart();
}

bool ParticleAffector::isExcluded( const Particle& particle ) const
{
    return std::ranges::find( excludedEmitters, particle.sourceEmitter->name ) != excludedEmitters.end();
}

} // namespace ParticleCore
