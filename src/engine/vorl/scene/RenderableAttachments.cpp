#include <vorl/scene/RenderableAttachments.h>

#include <vorl/blueprint/IsNews.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/scene/GraphicsScene.h>
#include <vorl/scene/MeshComponent.h>
#include <vorl/scene/Renderable.h>
#include <vorl/scene/RenderableComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

RenderableAttachments::RenderableAttachments( World& world, GraphicsScene& scene )
    : m_world( world )
    , m_scene( scene )
{
    world.AddListener( *this );
    for ( RenderableFunctionTable* const kind : scene.GetFunctionTables() )
        m_watches[kind->GetType()].emplace(
            world.GetStore(), kind->GetComponentId( world ),
            [this, kind]( Entity ent, void* component )
            { Attach( *kind, ent, kind->AsComponent( component ) ); },
            [this, kind]( Entity ent, void* component )
            { Release( *kind, ent, &kind->AsComponent( component ) ); } );
}

RenderableAttachments::~RenderableAttachments()
{
    m_world.RemoveListener( *this );
    for ( const RenderableFunctionTable* const kind : m_scene.GetFunctionTables() )
        m_watches[kind->GetType()]->VisitAll(
            [kind]( Entity, void* component ) { Unlink( kind->AsComponent( component ) ); } );
}

void RenderableAttachments::OnEntitySpawned( World& world, Entity ent )
{
    if ( world.GetComponent<const MeshComponent>( ent ) &&
         !world.GetComponent<const TransformComponent>( ent ) )
        TellOfBlueprint( "it has a mesh, but no TransformComponent: it is seen at the world's origin" );
}

void RenderableAttachments::OnWorldCleared( World& )
{
    for ( RenderableFunctionTable* const kind : m_scene.GetFunctionTables() )
        kind->OnWorldCleared();
}

SynchronizableRenderable*& RenderableAttachments::GetRenderableOf( RenderableType type, Entity ent )
{
    if ( ent.GetIndex() >= m_attached[type].size() )
        m_attached[type].resize( ent.GetIndex() + 1 );
    return m_attached[type][ent.GetIndex()];
}

void RenderableAttachments::Attach(
    RenderableFunctionTable& kind, Entity ent, RenderableComponent& component )
{
    const RenderableType type = kind.GetType();
    if ( component.GetRenderable() && component.GetRenderable() == GetRenderableOf( type, ent ) )
        return;
    Release( kind, ent, nullptr );
    Unlink( component );
    component.m_type = type;
    component.m_link.entity = ent;
    if ( m_scene.GetStatus() != GraphicsScene::Status::Running ) // nobody would release it
    {
        m_isAnyWaiting = true;
        return;
    }

    SynchronizableRenderable& renderable = kind.CreateRenderable();
    renderable.m_renderableType = type;
    renderable.m_entityId = ent;
    renderable.m_numWorldTransforms = 1;
    renderable.m_renderQueueGroup = component.GetRenderGroup();
    renderable.m_visibilityMask = component.GetVisibilityMask();
    GetRenderableOf( type, ent ) = component.m_link.renderable = &renderable;
    component.m_link.scene = &m_scene;
    component.SetDirty();
    component.RequestTeleport();
    kind.OnAttached( component );
    m_scene.GetCommandBuffer().Emplace<AddRenderableGraphicsCmd>( &renderable );
}

void RenderableAttachments::AttachWaiting()
{
    if ( !std::exchange( m_isAnyWaiting, false ) )
        return;
    for ( RenderableFunctionTable* const kind : m_scene.GetFunctionTables() )
        m_watches[kind->GetType()]->VisitAll(
            [this, kind]( Entity ent, void* component )
            {
                if ( RenderableComponent& waiting = kind->AsComponent( component ); !waiting.GetRenderable() )
                    Attach( *kind, ent, waiting );
            } );
}

void RenderableAttachments::Release(
    RenderableFunctionTable& kind, Entity ent, RenderableComponent* component )
{
    if ( SynchronizableRenderable* const renderable =
             std::exchange( GetRenderableOf( kind.GetType(), ent ), nullptr ) )
    {
        m_pending.push_back( renderable );
        kind.OnDetached(
            *renderable, component && component->GetRenderable() == renderable ? component : nullptr );
    }
    if ( component )
        Unlink( *component );
}

void RenderableAttachments::Unlink( RenderableComponent& component )
{
    component.m_link.renderable = nullptr;
    component.m_link.scene = nullptr;
}

void RenderableAttachments::RemovePendingRenderables()
{
    const ProfilerScope zone( "RemovePendingRenderables" );
    const auto countDown = [this]( SynchronizableRenderable* renderable )
    {
        RenderableFunctionTable& kind = *m_scene.GetFunctionTable( renderable->GetRenderableType() );
        const std::uint8_t countdown = renderable->m_releaseCountdown;
        if ( countdown == 0 )
            kind.DestroyRenderable( *renderable );
        else if ( countdown != SynchronizableRenderable::cNotReleased )
        {
            kind.OnReleaseCountdown( *renderable );
            renderable->m_releaseCountdown = std::uint8_t( countdown - 1 );
        }
        return countdown == 0;
    };
    m_pending.erase( std::remove_if( m_pending.begin(), m_pending.end(), countDown ), m_pending.end() );
}

} // namespace Vorl
