#include <contrib/particle_core/Components.h>

#include <contrib/particle_core/FileForm.h>

namespace ParticleCore
{

static const bool s_filed = Vorl::FileTypes<ParticleBehaviour, ParticleObserver, ParticleExtern,
    ParticleRenderer, CameraDependency>();

void ParticleRenderer::Describe( Vorl::TypeBuilder<ParticleRenderer>& type )
{
    addAttribute( type, "render_queue_group", &ParticleRenderer::renderQueueGroup );
    addAttribute( type, "sorting", "from the back to the front", &ParticleRenderer::sorting );
}

void CameraDependency::Describe( Vorl::TypeBuilder<CameraDependency>& type )
{
    addAttribute( type, "distance_threshold", "squared", &CameraDependency::threshold );
    addAttribute( type, "increase", &CameraDependency::increase );
}

bool CameraDependency::affect( float& value, float squaredDistance ) const
{
    const float factor = increase ? squaredDistance / threshold : threshold / squaredDistance;
    if ( !( factor > 0 && factor <= 1 ) )
        return false;
    value *= factor;
    return true;
}

} // namespace ParticleCore
