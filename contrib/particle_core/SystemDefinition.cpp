#include <contrib/particle_core/SystemDefinition.h>

#include <contrib/particle_core/FileForm.h>

namespace ParticleCore
{

static const bool s_filed = Vorl::FileTypes<SystemDefinition>();

void SystemDefinition::Describe( Vorl::TypeBuilder<SystemDefinition>& type )
{
    using System = SystemDefinition;
    addAttribute(
        type, "iteration_interval", "it is updated in steps of this length", &System::iterationInterval );
    addAttribute( type, "nonvisible_update_timeout", "so long out of view, it stands still",
        &System::nonvisibleUpdateTimeout );
    addAttribute( type, "fixed_timeout", "so long after its start, it stops", &System::fixedTimeout );
    addAttribute( type, "fast_forward", "what is over when it starts, and the length of its steps",
        &System::fastForward );
    addAttribute(
        type, "lod_distances", "where each next `lod_index` begins, squared", &System::lodDistances );
    addAttribute( type, "smooth_lod", "the particles of a level that is left live on", &System::smoothLod );
    addAttribute( type, "main_camera_name", "the one that chooses the level; without it every camera does",
        &System::mainCameraName );
    addAttribute( type, "scale", &System::scale );
    addAttribute( type, "scale_velocity", &System::scaleVelocity );
    addAttribute( type, "scale_time", &System::scaleTime );
    addAttribute( type, "keep_local", "its particles move and turn along with it", &System::keepLocal );
    addAttribute( type, "tight_bounding_box", "without effect", &System::tightBoundingBox );
    addAttribute( type, "fade_out", "when its entity goes, the particles that are there live on to their end",
        &System::fadeOutOnRelease );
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
