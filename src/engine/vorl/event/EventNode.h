#pragma once

#include <vorl/event/EventBus.h>
#include <vorl/memory/SharedPtr.h>

namespace Vorl
{

/// Somebody's place on a bus. It is connected once, subscribes to events, and takes its handlers along when
/// it is destroyed, which must be before the bus is.
///
///     m_node.Connect( buses.m_entityBus, target );
///     m_node.Subscribe<DamageEvent>( [this]( const DamageEvent& event ) { OnDamage( event ); } );
///
/// The address is one of the bus's, or a NullBusAddress for the events of all.
template<class Bus, class Address>
class EventNode : public EventNodeBase
{
public:
    EventNode() = default;

    ~EventNode()
    {
        if ( m_eventBus )
            m_eventBus->RemoveHandlers( *this, GetAddress() );
    }

    void Connect( Bus& bus, const Address& address = Address() )
    {
        if ( m_eventBus )
            return Assert( "Base::m_eventBus == nullptr" );
        m_eventBus = &bus;
        m_address = address;
    }

    bool IsConnected() const { return m_eventBus; }

    /// Has the function called with every event of the type. False, with a report, without a connection
    /// or when the bus refuses the type.
    template<class Event, std::invocable<const Event&> Handler>
    bool Subscribe( Handler handler )
    {
        return CheckConnection() &&
               m_eventBus->template AddHandler<Event>( *this, GetAddress(), std::move( handler ) );
    }

    /// Subscribe for callers that know the event by the hash of its type only, as scripts do.
    bool SubscribeById( TypeHash eventId, EventHandler handler )
    {
        if ( CheckConnection() )
            m_eventBus->AddHandlerById( eventId, *this, GetAddress(), std::move( handler ) );
        return IsConnected();
    }

private:
    bool CheckConnection() const
    {
        if ( !m_eventBus )
            Assert( "No event manager registered" );
        return IsConnected();
    }

    const typename Bus::Address* GetAddress() const
    {
        if constexpr ( std::is_same_v<Address, NullBusAddress> )
            return nullptr;
        else
            return &m_address;
    }

    Bus* m_eventBus = nullptr;
    [[no_unique_address]] Address m_address{};
};

template<class Bus>
using EventNodeAddressPolicyGlobal = EventNode<Bus, NullBusAddress>;
template<class Bus>
using EventNodeAddressPolicyId = EventNode<Bus, typename Bus::Address>;

using EntityEventNode = EventNodeAddressPolicyId<EntityEventBus>;

/// The node of systems and component managers, on the system bus of a world.
class WorldEventNode : public EventNodeAddressPolicyGlobal<SystemEventBus>
{
public:
    void Connect( EventBusSet& buses )
    {
        EventNode::Connect( buses.m_systemBus );
        if ( m_eventBusSet )
            return; // which has been reported
        m_entityNode.Connect( buses.m_entityBus );
        m_eventBusSet = &buses;
    }

    /// For requests: hears them on the system bus and at every entity, wherever the sender puts them. What is
    /// sent on both buses is heard twice.
    template<class Event, std::invocable<const Event&> Handler>
    bool SubscribeToBoth( Handler handler )
    {
        const auto call = [shared = MakeShared<Handler>( std::move( handler ) )]( const Event& event )
        { ( *shared )( event ); };
        return Subscribe<Event>( call ) && m_entityNode.Subscribe<Event>( call );
    }

protected:
    EventBusSet* m_eventBusSet = nullptr;

private:
    EventNodeAddressPolicyGlobal<EntityEventBus> m_entityNode;
};

/// A node for each of many entities.
class MultiEntityEventNode
{
public:
    void Connect( EntityEventBus& bus, Entity ent ) { m_nodes[ent].Connect( bus, ent ); }

    void Disconnect( Entity ent ) { m_nodes.erase( ent ); }

    /// Subscribes for one of the entities; that it was not connected ends the program.
    template<class Event>
    bool Subscribe( Entity ent, std::function<void( const Event& )> handler )
    {
        const auto node = m_nodes.find( ent );
        if ( node == m_nodes.end() )
            VORL_ABORT( "Missing EventBusConnect!" );
        return node->second.Subscribe<Event>( std::move( handler ) );
    }

private:
    UnorderedMap<Entity, EntityEventNode> m_nodes;
};

} // namespace Vorl
