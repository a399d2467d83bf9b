#pragma once

#include <array>

#include <contrib/particle_core/Components.h>
#include <vorl/math/Vector2.h>

namespace Vorl
{

/// One corner of a particle's quad. All views draw the same quads, so the vertex program turns them to its own:
///
///     mul( projection, mul( view, float4( centre, 1 ) ) + float4( corner, 0, 0 ) )
struct BillboardVertex
{
    Math::Vector3 centre;               ///< POSITION, in the world
    std::array<std::uint8_t, 4> colour; ///< COLOR
    Math::Vector2 uv;                   ///< TEXCOORD0
    Math::Vector2 corner;               ///< TEXCOORD1: how far to the right of the centre, and how far above
};

/// The renderer of every technique that names no other: a quad for each particle, in the memory of the frame.
class Billboard final : public SelfAware<Billboard, ParticleCore::ParticleRenderer>
{
public:
    Billboard();
    Billboard( const Billboard& other );
    ~Billboard() override;

    void prepare( ParticleCore::ParticleTechnique& ) override;
    void tearDown( ParticleCore::ParticleTechnique& ) override;
    void assignMaterial( UtfStringView name ) override;
    void queueForRendering(
        ParticleCore::RenderList& list, ParticleCore::ParticleTechnique& technique, bool ) override;

    static void Describe( TypeBuilder<Billboard>& type );

private:
    class Quads;

    UniquePtr<Quads> m_quads; ///< while it is prepared
};

} // namespace Vorl
