#pragma once

#include <atomic>
#include <new>

#include <vorl/base/ComponentMask.h>
#include <vorl/base/IdString.h>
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
/// dropped; events are sent all the same.
class EntityCommandBuffer
{
public:
    EntityCommandBuffer() = default;
    /// What has not been flushed is dropped.
    ~EntityCommandBuffer();

    EntityCommandBuffer( const EntityCommandBuffer& ) = delete;
    EntityCommandBuffer& operator=( const EntityCommandBuffer& ) = delete;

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
    Command& Record( Command command );

    bool IsEmpty() const { return !m_newest.load( std::memory_order_relaxed ); }

    /// Makes the changes, and those that are recorded meanwhile. What one throws is reported.
    void Flush( World& world );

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

    /// Stands before a command. The size leads to the next one.
    struct alignas( 16 ) Header
    {
        std::size_t size;
        void ( *play )( void* command, World* world ); ///< calls the command if there is a world; destroys it
    };

    /// Memory for many commands, which lie one after the other behind it.
    struct alignas( 16 ) Block;
    class BlockChain;

    template<class Command>
    static void Play( void* command, World* world );

    /// Room for a command, with a header that does nothing yet.
    Header* Allocate( std::size_t size );

    std::atomic<Block*> m_newest = nullptr;
};

template<class Command>
Command& EntityCommandBuffer::Record( Command command )
{
    static_assert( alignof( Command ) <= alignof( Header ) );
    Header* const header = Allocate( sizeof( Command ) );
    Command* const place = ::new ( header + 1 ) Command( std::move( command ) );
    header->play = &Play<Command>;
    return *place;
}

template<class Command>
void EntityCommandBuffer::Play( void* command, World* world )
{
    struct Ending
    {
        Command& command;

        ~Ending() { command.~Command(); }
    } const ending{ *static_cast<Command*>( command ) };

    if ( world )
        ending.command( *world );
}

} // namespace Vorl
