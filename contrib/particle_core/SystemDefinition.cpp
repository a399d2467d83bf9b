#include <contrib/particle_core/SystemDefinition.h>

#include <contrib/particle_core/FileForm.h>

namespace ParticleCore
{

static const bool s_filed = Vorl::FileTypes<SystemDefinition>();

void SystemDefinition::Describe( Vorl::TypeBuilder<SystemDefinition>& type )
{
    using System = SystemDefinition;
    addAttribute( type, "iteration_interval", &System::iterationInterval );
    addAttribute( type, "nonvisible_update_timeout", &System::nonvisibleUpdateTimeout );
    addAttribute( type, "fixed_timeout", &System::fixedTimeout );
    addAttribute( type, "fast_forward", &System::fastForward );
    addAttribute( type, "lod_distances", &System::lodDistances );
    addAttribute( type, "smooth_lod", &System::smoothLod );
    addAttribute( type, "main_camera_name", &System::mainCameraName );
    addAttribute( type, "scale", &System::scale );
    addAttribute( type, "scale_velocity", &System::scaleVelocity );
    addAttribute( type, "scale_time", &System::scaleTime );
    addAttribute( type, "keep_local", &System::keepLocal );
    addAttribute( type, "tight_bounding_box", &System::tightBoundingBox );
    addAttribute( type, "fade_out", &System::fadeOutOnRelease );
    addAttribute( type, "technique", &System::techniques );
}

Vector<UtfString> SystemDefinition::listEmittedSystems() const
{
    Vector<UtfString> names;
    for ( const UniquePtr<ParticleTechnique>& technique : techniques )
        for ( const UniquePtr<ParticleEmitter>& emitter : technique->getEmitters() )
            if ( emitter->emits.kind == ParticleKind::System && !emitter->emits.name.empty() )
                names.push_back( emitter->emits.name );
    return names;
}

} // namespace ParticleCore
