#include <vorl/world/EntityHierarchyService.h>

#include <algorithm>

#include <vorl/entity/Ecs.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/report/Message.h>
#include <vorl/world/ParentComponent.h>

namespace Vorl
{

void WorldEntityHierarchy::Describe( TypeBuilder<WorldEntityHierarchy>& type )
{
    type.Field( "dummy", &WorldEntityHierarchy::dummy );
}

EntityHierarchyService::EntityHierarchyService( Ecs& store )
    : m_store( store )
{
    ComponentManagerBase& manager = *store.GetComponentManager( store.GetComponentId<ParentComponent>() );
    manager.m_createdCallbacks.Add(
        [this]( Entity ent, void* )
        {
            m_newLinks.push_back( ent );
            m_hasNewLinks = true;
        } );
    manager.m_removedCallbacks.Add(
        [this]( Entity ent, void* component )
        {
            if ( component == FindLink( ent ) ) // copies of the store share the manager
                Unregister( ent, *static_cast<const ParentComponent*>( component ) );
        } );
}

ParentComponent* EntityHierarchyService::FindLink( Entity ent ) const
{
    return const_cast<ParentComponent*>( m_store.GetComponent<const ParentComponent>( ent ) );
}

void EntityHierarchyService::Attach( Entity child, Entity parent, IdString attachment )
{
    if ( !m_store.IsAlive( child ) )
        return;
    if ( m_store.IsAlive( parent ) && IsAtOrBelow( parent, child ) )
        return ReportCircle( child );
    m_store.RemoveComponent<ParentComponent>( child );
    if ( !m_store.IsAlive( parent ) )
        return;
    ParentComponent link{ parent, attachment.GetString() };
    m_store.CreateComponentFrom( child, m_store.GetComponentId<ParentComponent>(), &link, true );
}

Entity EntityHierarchyService::GetParent( Entity ent ) const
{
    const ParentComponent* const link = FindLink( ent );
    return link && m_store.IsAlive( link->parent ) ? link->parent : Entity();
}

Entity EntityHierarchyService::GetRoot( Entity ent ) const
{
    Entity root = ent;
    VisitParents( ent,
        [&]( Entity parent )
        {
            root = parent;
            return true;
        } );
    return root;
}

bool EntityHierarchyService::IsAtOrBelow( Entity ent, Entity top ) const
{
    bool isFound = ent == top;
    if ( !isFound )
        VisitParents( ent, [&]( Entity parent ) { return !( isFound = parent == top ); } );
    return isFound;
}

void EntityHierarchyService::GetChildEntities( Entity ent, Vector<Entity>& children, bool recursive ) const
{
    UpdateDepths();
    if ( !recursive )
        return AppendChildren( ent, children );

    // What hangs under something is found after it, and the last child first: the reverse of what is wanted.
    const std::size_t first = children.size();
    Vector<Entity> open;
    AppendChildren( ent, open );
    while ( !open.empty() )
    {
        const Entity next = open.back();
        open.pop_back();
        children.push_back( next );
        AppendChildren( next, open );
    }
    std::reverse( children.begin() + first, children.end() );
}

void EntityHierarchyService::AppendChildren( Entity ent, Vector<Entity>& children ) const
{
    const auto it = m_hierarchy.m_childrenMap.find( ent );
    if ( it != m_hierarchy.m_childrenMap.end() )
        children.insert( children.end(), it->second.begin(), it->second.end() );
}

void EntityHierarchyService::UpdateDepths() const
{
    if ( !m_hasNewLinks.load( std::memory_order_acquire ) )
        return;
    const std::lock_guard lock( m_mutex );
    for ( const Entity ent : m_newLinks )
        Register( ent );
    m_newLinks.clear();
    m_hasNewLinks.store( false, std::memory_order_release );
}

void EntityHierarchyService::Register( Entity child ) const
{
    ParentComponent* const link = FindLink( child );
    if ( !link || link->depth != 0 || !m_store.IsAlive( link->parent ) )
        return;
    if ( IsAtOrBelow( link->parent, child ) )
    {
        link->parent = Entity();
        return ReportCircle( child );
    }
    m_hierarchy.m_childrenMap[link->parent].push_back( child );

    Vector<Entity> open{ child };
    while ( !open.empty() )
    {
        const Entity ent = open.back();
        open.pop_back();
        if ( ParentComponent* const next = FindLink( ent ) )
        {
            const ParentComponent* const above = FindLink( next->parent );
            next->depth = above ? above->depth + 1 : 1;
            AppendChildren( ent, open );
        }
    }
}

void EntityHierarchyService::Unregister( Entity child, const ParentComponent& link )
{
    const auto it = m_hierarchy.m_childrenMap.find( link.parent );
    if ( link.depth == 0 || it == m_hierarchy.m_childrenMap.end() )
        return;
    Vector<Entity>& children = it->second;
    if ( const auto place = std::ranges::find( children, child ); place != children.end() )
        children.erase( place );
    if ( children.empty() )
        m_hierarchy.m_childrenMap.erase( it );
}

void EntityHierarchyService::ReportCircle( Entity ent )
{
    Assert( Message( "An entity cannot hang under itself. Entity: ", ent.GetId() ) );
}

} // namespace Vorl
