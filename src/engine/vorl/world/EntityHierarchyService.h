#pragma once

#include <bit>

#include <vorl/base/IdString.h>
#include <vorl/base/UnorderedMap.h>
#include <vorl/base/Vector.h>
#include <vorl/entity/Entity.h>

namespace Vorl
{

class Ecs;
struct ParentComponent;

/// The entities that hang under others. It is made anew from the ParentComponents and not stored.
struct WorldEntityHierarchy
{
    struct Children
    {
        Vector<Entity> entities; ///< in the order in which they were attached; invalid where one has gone
        std::size_t goneCount = 0;
    };

    UnorderedMap<Entity, Children> m_childrenMap;
    int dummy = 0; ///< the one thing that its description has

    static void Describe( TypeBuilder<WorldEntityHierarchy>& type );
};

/// Which entities hang under which. The ParentComponent of an entity says what it hangs under; this finds the
/// other direction. Any thread may ask while nobody changes the world's shape.
class EntityHierarchyService
{
public:
    /// Follows the store's ParentComponents from now on, however they come and go.
    explicit EntityHierarchyService( Ecs& store );

    /// Lets an entity hang under another, or under none when that is not alive. One that would hang under
    /// itself is reported and stays where it is.
    void Attach( Entity child, Entity parent, IdString attachment );

    /// The invalid entity when it hangs under none that is alive.
    Entity GetParent( Entity ent ) const;

    /// The entity itself when it hangs under none.
    Entity GetRoot( Entity ent ) const;

    /// Calls the function with the parent of an entity, the parent of that one, and so on until it returns
    /// false. Parents in a circle are reported, and end it.
    template<class Function>
    void VisitParents( Entity ent, Function&& function ) const;

    /// Appends the entities that hang under one, in the order in which they were attached. With `recursive`
    /// also those below them, each before what it hangs under.
    void GetChildEntities( Entity ent, Vector<Entity>& children, bool recursive ) const;

    /// All entities that hang under others, the children of each in their order.
    Vector<Entity> GetAttachOrder() const;

    /// Takes note of the ParentComponents of these entities in this order, ahead of their announcement.
    void RestoreAttachOrder( const Vector<Entity>& entities );

private:
    ParentComponent* FindLink( Entity ent ) const;
    bool IsAtOrBelow( Entity ent, Entity top ) const;
    void AppendChildren( Entity ent, Vector<Entity>& children ) const;
    bool IsRegistered( Entity child, const ParentComponent& link ) const;
    void Register( Entity child );
    void Unregister( Entity child, const ParentComponent& link );
    void UpdateDepths( Entity top );
    static void ReportCircle( Entity ent );

    Ecs& m_store;
    WorldEntityHierarchy m_hierarchy;
};

template<class Function>
void EntityHierarchyService::VisitParents( Entity ent, Function&& function ) const
{
    Entity mark = ent; // moved on in ever longer steps, so that every circle comes back to it
    unsigned steps = 0;
    for ( Entity parent = GetParent( ent ); parent.IsValid(); parent = GetParent( parent ) )
    {
        if ( parent == mark )
            return ReportCircle( ent );
        if ( !function( parent ) )
            return;
        if ( std::has_single_bit( ++steps ) )
            mark = parent;
    }
}

} // namespace Vorl
