#include <vorl/particle/ParticleComponent.h>

#include <vorl/blueprint/DescribedComponent.h>
#include <vorl/particle/ParticleCommands.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/resource/ResourceNameRecorder.h>
#include <vorl/scene/GraphicsScene.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

static const bool s_filed =
    FileTypes<ParticleDesc>() && FileComponents<DescribedComponentManager<ParticleComponent, ParticleDesc>>();

static int Compare( const ParticleDesc& left, const ParticleDesc& right )
{
    const auto order = std::pair( left.name.GetStringHash(), left.flags ) <=>
                       std::pair( right.name.GetStringHash(), right.flags );
    return ( order > 0 ) - ( order < 0 );
}

void ParticleDesc::Describe( TypeBuilder<ParticleDesc>& type )
{
    type.Field( "name", &ParticleDesc::name ).Serializer<&SerializeResourceName<Particle, IdString>>();
    type.Field( "flags", &ParticleDesc::flags );
    type.Compare<&Compare>();
}

bool ParticleComponent::Serialize( SerializationArchive& archive, ParticleComponent& component )
{
    ParticleDesc description;
    component.Pack( description );
    if ( archive.Serialize( "desc", description ) && archive.IsLoading() )
        component.Unpack( description );
    archive.Serialize( "playing", component.m_playing );
    archive.Serialize( "visibility_mask", component.m_visibilityMask );
    archive.Serialize( "renderable_custom_parameters", component.GetCustomParameters() );
    return true;
}

void ParticleComponent::Describe( TypeBuilder<ParticleComponent>& type )
{
    type.Serializer<&Serialize>().RestIsRunTime();
}

void ParticleComponent::Unpack( const ParticleDesc& description )
{
    m_flags = description.flags;
    SetParticle( description.name );
}

void ParticleComponent::SetParticle( IdString particle )
{
    if ( std::exchange( m_particle, particle ) != particle )
        m_playing = LogicTimer();
    RequestParticleSystem();
}

void ParticleComponent::Synchronize()
{
    if ( IsDirty() )
        RequestParticleSystem( float( LogicTimer::Now() - m_playing.start ) / 1e6f );
    SetDirty( false );
}

void ParticleComponent::RequestParticleSystem( float playedFor ) const
{
    auto* const renderable = static_cast<ParticleRenderable*>( GetRenderable() );
    if ( !renderable )
        return;
    const auto particle = ResourceManager::Instance()->LoadOnce<Particle>( m_particle, false );
    if ( !particle && !m_particle.IsEmpty() )
        Assert( Message( "Unable to load particle template: ", m_particle.GetString() ) );
    if ( std::exchange( renderable->m_requested, particle ) != particle )
        GetScene()->GetCommandBuffer().Emplace<ChangeParticleSystemGraphicsCmd>(
            renderable, particle, playedFor );
}

} // namespace Vorl
