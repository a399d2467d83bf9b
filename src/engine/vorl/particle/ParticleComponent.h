#pragma once

#include <vorl/base/LogicTimer.h>
#include <vorl/scene/RenderableComponent.h>

namespace Vorl
{

class ParticleRenderable;
class SerializationArchive;

/// How blueprints and saved worlds name the effect of an entity.
struct ParticleDesc
{
    IdString name;
    std::uint32_t flags = RF_VISIBLE | RF_CAST_SHADOWS;

    static void Describe( TypeBuilder<ParticleDesc>& type );
};

/// Plays a Particle where its entity is. When it goes, an effect whose file says "fade_out" plays to its end.
///
///     world.AddComponent( ent, ParticleComponent( "fountain" ) );
///     world.GetComponent<ParticleComponent>( ent )->SetCustomParameter( "emission_multiplier", std::array{ 2.0f } );
///
/// In a loaded world it goes on from where it was. The entity's scale enlarges the effect and speeds it up, unless the
/// parameter "scale_velocity" sets the speed.
class ParticleComponent final : public RenderableComponent
{
public:
    explicit ParticleComponent( IdString particle = {} )
        : RenderableComponent( RT_PARTICLE )
        , m_particle( particle )
    {
    }

    IdString GetParticle() const { return m_particle; }

    /// Another one begins in its place.
    void SetParticle( IdString particle );

    /// Has the render side play the resource that bears its particle's name now, unless it does; as if it had begun
    /// so many seconds ago.
    void RequestParticleSystem( float playedFor = 0 ) const;

    void Synchronize() override;

    void Unpack( const ParticleDesc& description );

    void Pack( ParticleDesc& description ) const { description = { m_particle, m_flags }; }

    static void Describe( TypeBuilder<ParticleComponent>& type );

private:
    static bool Serialize( SerializationArchive& archive, ParticleComponent& component );

    IdString m_particle;
    LogicTimer m_playing; ///< since it was told to play this one
};

} // namespace Vorl
