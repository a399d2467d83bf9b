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
        [this]( Entity ent, void* component )
        {
            if ( component == FindLink( ent ) ) // copies of the store share the manager
                Register( ent );
        } );
    manager.m_removedCallbacks.Add(
        [this]( Entity ent, void* component )
        {
            if ( component == FindLink( ent ) )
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
        std::ranges::remove_copy( it->second.entities, std::back_inserter( children ), Entity() );
}

Vector<Entity> EntityHierarchyService::GetAttachOrder() const
{
    Vector<Entity> parents;
    for ( const auto& [parent, children] : m_hierarchy.m_childrenMap )
        parents.push_back( parent );
    std::ranges::sort( parents );
    Vector<Entity> entities;
    for ( const Entity parent : parents )
        AppendChildren( parent, entities );
    return entities;
}

void EntityHierarchyService::RestoreAttachOrder( const Vector<Entity>& entities )
{
    for ( const Entity ent : entities )
        Register( ent );
}

bool EntityHierarchyService::IsRegistered( Entity child, const ParentComponent& link ) const
{
    const auto it = m_hierarchy.m_childrenMap.find( link.parent );
    return it != m_hierarchy.m_childrenMap.end() && std::size_t( link.place ) < it->second.entities.size() &&
           it->second.entities[link.place] == child;
}

void EntityHierarchyService::Register( Entity child )
{
    ParentComponent* const link = FindLink( child );
    if ( !link || IsRegistered( child, *link ) )
        return;
    if ( !link->parent.IsValid() )
        return Assert(
            Message( "A ParentComponent names no parent: use AttachToParent. Entity: ", child.GetId() ) );
    if ( !m_store.IsAlive( link->parent ) )
        return;
    if ( IsAtOrBelow( link->parent, child ) )
    {
        link->parent = Entity();
        return ReportCircle( child );
    }
    Vector<Entity>& siblings = m_hierarchy.m_childrenMap[link->parent].entities;
    link->place = int( siblings.size() );
    siblings.push_back( child );
    UpdateDepths( child );
}

void EntityHierarchyService::UpdateDepths( Entity top )
{
    Vector<Entity> open;
    for ( Entity ent = top;; ent = open.back(), open.pop_back() )
    {
        if ( ParentComponent* const link = FindLink( ent ) )
        {
            const ParentComponent* const above = FindLink( link->parent );
            link->depth = above ? above->depth + 1 : 1;
            AppendChildren( ent, open );
        }
        if ( open.empty() )
            return;
    }
}

void EntityHierarchyService::Unregister( Entity child, const ParentComponent& link )
{
    if ( !IsRegistered( child, link ) )
        return;
    const auto it = m_hierarchy.m_childrenMap.find( link.parent );
    auto& [siblings, goneCount] = it->second;
    siblings[link.place] = Entity();
    if ( ++goneCount * 2 <= siblings.size() ) // closing each gap at once would take quadratic time
        return;
    siblings.erase( std::remove( siblings.begin(), siblings.end(), Entity() ), siblings.end() );
    goneCount = 0;
    for ( int place = 0; place < int( siblings.size() ); ++place )
        if ( ParentComponent* const sibling = FindLink( siblings[place] ) )
            sibling->place = place;
    if ( siblings.empty() )
        m_hierarchy.m_childrenMap.erase( it );
}

void EntityHierarchyService::ReportCircle( Entity ent )
{
    Assert( Message( "An entity cannot hang under itself. Entity: ", ent.GetId() ) );
}

} // namespace Vorl
