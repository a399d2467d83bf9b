#pragma once

#include <vorl/base/ComponentMask.h>
#include <vorl/base/IdString.h>
#include <vorl/concurrent/CommandList.h>
#include <vorl/entity/Entity.h>
#include <vorl/entity/SharedComponentHash.h>

namespace Vorl
{

class World;

/// Changes to a world that wait until it is safe to make them. Any number of threads may record at once,
/// without a lock; one thread at a time flushes, while nobody records.
///
///     commands.AddComponent( ent, BurningComponent{ 5.0f } );
///     commands.SendEvent( BurnEvent{ ent } );
///     commands.Record( [ent]( World& world ) { ... } ); // anything else
///
/// The changes are made in the order in which they were recorded. Those to an entity that is dead by then are
/// dropped; events are sent all the same. What has not been flushed is dropped with the buffer.
///
/// What is recorded behind a World::Load acts on the loaded world, where a handle may be another entity's: record
/// a load last.
class EntityCommandBuffer
{
public:
    /// Returns the component that will be added, which may still be changed. One that the entity has by then
    /// stays.
    template<class Component>
    Component& AddComponent( Entity ent, Component component )
    {
        return Record( AddComponentCommand<Component>{ ent, std::move( component ) } ).component;
    }

    void RemoveComponent( Entity ent, int componentId );
    void RemoveComponents( Entity ent, const ComponentMask& components );

    /// Removes an entity with all that hang under it.
    void DestroyEntity( Entity ent );

    /// An entity whose parent is dead by then is removed.
    void AttachToParent( Entity ent, Entity parent, IdString attachment = {} );

    template<class Component>
    void SetSharedComponent( Entity ent, SharedComponentHash hash, Component component )
    {
        Record( [ent, hash, component = std::move( component )]( auto& world )
            { world.SetSharedComponent( ent, hash, &component ); } );
    }

    /// As those of World: on the system bus, to an entity, or both. The delay begins with the flush.
    template<class Event>
    void SendEvent( Event event, float delay = 0 )
    {
        Record( [event = std::move( event ), delay]( auto& world ) { world.SendEvent( event, delay ); } );
    }

    template<class Event>
    void SendEventTo( Entity ent, Event event, float delay = 0 )
    {
        Record( [ent, event = std::move( event ), delay]( auto& world )
            { world.SendEventTo( ent, event, delay ); } );
    }

    template<class Event>
    void SendEventToBoth( Event event, float delay = 0 )
    {
        Record(
            [event = std::move( event ), delay]( auto& world ) { world.SendEventToBoth( event, delay ); } );
    }

    /// Has the function called with the world. Returns the copy of it that is kept until then.
    template<class Command>
    Command& Record( Command command )
    {
        return m_commands.Record( std::move( command ) );
    }

    bool IsEmpty() const { return m_commands.IsEmpty(); }

    /// Makes the changes, and those that are recorded meanwhile. What one throws is reported.
    void Flush( World& world ) { m_commands.Play( world ); }

private:
    // World is complete only where these are called.
    template<class Component>
    struct AddComponentCommand
    {
        Entity ent;
        Component component;

        void operator()( auto& world )
        {
            if ( world.IsAlive( ent ) )
                world.AddComponent( ent, std::move( component ) );
        }
    };

    CommandList<World> m_commands;
};

} // namespace Vorl
