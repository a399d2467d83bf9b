#include <contrib/particle_core/Emitters.h>

#include <numbers>

#include <contrib/particle_core/FileForm.h>

namespace ParticleCore
{

using Vorl::RandomFloat;

static const bool s_filed = Vorl::FileTypes<PointEmitter, BoxEmitter, SphereEmitter>();

void PointEmitter::Describe( Vorl::TypeBuilder<PointEmitter>& type )
{
    type.Base<ParticleEmitter>();
}

void BoxEmitter::Describe( Vorl::TypeBuilder<BoxEmitter>& type )
{
    type.Base<ParticleEmitter>();
    addAttribute( type, "box_width", &BoxEmitter::box, &Vector3::x );
    addAttribute( type, "box_height", &BoxEmitter::box, &Vector3::y );
    addAttribute( type, "box_depth", &BoxEmitter::box, &Vector3::z );
}

Vector3 BoxEmitter::drawOffset() const
{
    return box *
           Vector3( RandomFloat( -0.5f, 0.5f ), RandomFloat( -0.5f, 0.5f ), RandomFloat( -0.5f, 0.5f ) );
}

void SphereEmitter::Describe( Vorl::TypeBuilder<SphereEmitter>& type )
{
    type.Base<ParticleEmitter>();
    addAttribute( type, "radius", &SphereEmitter::radius );
}

Vector3 SphereEmitter::drawOffset() const
{
    // Slices of one thickness have one area.
    const float height = RandomFloat( -1, 1 );
    const float around = RandomFloat( 0, 2 * std::numbers::pi_v<float> );
    const float ring = std::sqrt( std::max( 1 - height * height, 0.0f ) );
    return Vector3( ring * std::cos( around ), height, ring * std::sin( around ) ) * radius.draw();
}

} // namespace ParticleCore
