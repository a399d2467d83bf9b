#pragma once

#include <atomic>
#include <bit>
#include <mutex>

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
    WorldEntityHierarchy() = default;
    WorldEntityHierarchy( WorldEntityHierarchy&& ) = default;

    UnorderedMap<Entity, Vector<Entity>> m_childrenMap; ///< in the order in which they were attached
    int dummy = 0;                                      ///< the one thing that its description has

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

    /// Brings the depths of all ParentComponents up to date.
    void UpdateDepths() const;

private:
    ParentComponent* FindLink( Entity ent ) const;
    bool IsAtOrBelow( Entity ent, Entity top ) const;
    void AppendChildren( Entity ent, Vector<Entity>& children ) const;
    void Register( Entity child ) const;
    void Unregister( Entity child, const ParentComponent& link );
    static void ReportCircle( Entity ent );

    Ecs& m_store;
    mutable WorldEntityHierarchy m_hierarchy;
    // Entities whose links are new. Their values may come later, so they are looked at when somebody asks.
    mutable Vector<Entity> m_newLinks;
    mutable std::atomic<bool> m_hasNewLinks = false;
    mutable std::mutex m_mutex; // for the first who asks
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
