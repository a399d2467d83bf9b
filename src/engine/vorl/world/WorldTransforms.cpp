#include <vorl/world/ParentComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

/// Relies on the world transform of the parent.
static void ComputeWorldTransform( Ecs& store, Entity ent )
{
    const auto [transform, link] = store.GetComponents<TransformComponent, const ParentComponent>( ent );
    if ( !transform )
        return;
    const Optional<Math::Transform> parent = link ? FindParentTransform( store, *link ) : std::nullopt;
    transform->world = parent ? Math::Transform::Combine( *parent, transform->local ) : transform->local;
}

void World::SetWorldTransform( Entity ent, const Math::Transform& world )
{
    const auto [transform, link] = GetComponents<TransformComponent, const ParentComponent>( ent );
    VORL_ASSERT( transform );
    if ( !transform )
        return;
    if ( link )
        UpdateWorldTransform( link->parent );
    const Optional<Math::Transform> parent = link ? FindParentTransform( m_store, *link ) : std::nullopt;
    transform->local = parent ? Math::Transform::ToLocal( *parent, world ) : world;
}

void World::UpdateWorldTransform( Entity ent )
{
    CheckAccess<TransformComponent, const ParentComponent>();
    SmallVector<Entity, 8> chain( 1, ent );
    m_hierarchy.VisitParents( ent,
        [&]( Entity parent )
        {
            chain.push_back( parent );
            return true;
        } );
    for ( ; !chain.empty(); chain.pop_back() )
        ComputeWorldTransform( m_store, chain.back() );
}

void World::UpdateWorldTransforms()
{
    Vector<Entity> entities;
    m_store.CollectAllEntities( entities );
    for ( const Entity root : entities )
    {
        if ( GetParentEntity( root ).IsValid() )
            continue;
        ComputeWorldTransform( m_store, root );
        Vector<Entity> below;
        GetChildEntities( root, below, true );
        for ( ; !below.empty(); below.pop_back() )
            ComputeWorldTransform( m_store, below.back() );
    }
}

Math::Transform World::GetWorldTransform( Entity ent )
{
    UpdateWorldTransform( ent );
    const TransformComponent* const transform = m_store.GetComponent<const TransformComponent>( ent );
    VORL_ASSERT( transform );
    return transform ? transform->world : Math::Transform();
}

} // namespace Vorl
