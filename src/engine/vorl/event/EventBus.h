#pragma once

#include <typeinfo>

#include <vorl/concurrent/MutualAccessDetector.h>
#include <vorl/entity/Entity.h>
#include <vorl/event/EventHandlerContainer.h>

namespace Vorl
{

/// Carries events of many types. Sending one only stores it; an update delivers what was sent before it, in
/// that order, to the handlers that event nodes have subscribed. What the handlers send waits for the next.
///
///     buses.m_entityBus.Send( DamageEvent{ 10 }, target );
///     ...
///     buses.m_entityBus.Update( deltaTime );
///
/// A bus is for one thread at a time, and reports two that send at once. Systems that run beside others send
/// through their command buffer: `EntityCommandBuffer::SendEvent`.
///
/// Events are known by their class name without its scopes. A second type of one name is reported and refused.
template<class Traits>
class EventBus
{
public:
    using Address = typename Traits::Address;
    using Queue = EventQueueInterface<Address>;

    EventBus();
    ~EventBus();

    template<class Event>
    void Send( const Event& event, const Address& address = Address() )
    {
        const MutualAccessDetector::ExclusiveScope scope( m_accessDetector );
        if ( Channel* const channel = GetChannelWithQueue<EventQueue<Event, Address>>() )
            Push( *channel, address, &event );
    }

    /// Sends it with the first update that finds the delay used up by the updates before it.
    template<class Event>
    void SendDelayed( const Event& event, float delay, const Address& address = Address() )
    {
        const MutualAccessDetector::ExclusiveScope scope( m_accessDetector );
        if ( Channel* const channel = GetChannelWithQueue<EventQueue<Event, Address>>() )
            channel->queue->PushDelayed( address, &event, 1, delay );
    }

    /// For callers that know the event by the hash of its type only. Without a queue for the type the event is
    /// dropped, and the log tells.
    void SendById( TypeHash eventId, const void* event, const Address& address = Address() );
    void SendDelayedById(
        TypeHash eventId, const void* event, float delay, const Address& address = Address() );

    bool HasQueue( TypeHash eventId ) const;

    /// The queue of an event type; null when the type is refused. The first request decides on its kind: see
    /// EventQueueAddressPolicyGlobal.
    template<class QueueType>
    Queue* GetOrCreateEventQueue()
    {
        const MutualAccessDetector::ExclusiveScope scope( m_accessDetector );
        Channel* const channel = GetChannelWithQueue<QueueType>();
        return channel ? channel->queue.get() : nullptr;
    }

    /// For event nodes: a null address stands for all. False when the type is refused.
    template<class Event, class Handler>
    bool AddHandler( const EventNodeBase& owner, const Address* address, Handler handler )
    {
        return AddHandlerById(
            GetTypeHash<Event>(), owner, address,
            [handler = std::move( handler )]( const void* event ) mutable
            { handler( *static_cast<const Event*>( event ) ); },
            &typeid( Event ) );
    }

    /// AddHandler by the hash of the type, which the bus need not know yet.
    bool AddHandlerById( TypeHash eventId, const EventNodeBase& owner, const Address* address,
        EventHandler handler, const std::type_info* type = nullptr );

    void RemoveHandlers( const EventNodeBase& owner, const Address* address );

    /// What a handler throws is reported with the name of the event, and all others are called as ever.
    void Update( float deltaTime );

    /// Drops the events that wait, the delayed ones too. Handlers may call it.
    void Clear();

    /// Calls the function for every event that waits: first those that were sent, in that order and with the
    /// delay 0, then the delayed ones.
    void VisitEvents(
        const std::function<void( TypeHash eventId, const Address&, const void* event, float delay )>&
            function ) const;

private:
    /// What belongs to one event type.
    struct Channel
    {
        const std::type_info* type = nullptr; ///< null as long as it is known by its hash only
        UniquePtr<Queue> queue;
        EventHandlerContainer<Address> handlers;
        int deliveredCount = 0; ///< events delivered by the present update, which are still in the queue
    };

    struct EventSendRecord
    {
        Channel* channel;
        int index;
    };

    template<class QueueType>
    Channel* GetChannelWithQueue()
    {
        using Event = typename QueueType::EventType;
        // Events of one type often follow each other.
        if ( !m_sendOrderVec.empty() && m_sendOrderVec.back().channel->type == &typeid( Event ) )
            return m_sendOrderVec.back().channel;
        Channel* const channel = GetChannel( GetTypeHash<Event>(), &typeid( Event ) );
        if ( channel && !channel->queue ) [[unlikely]]
            channel->queue = MakeUnique<QueueType>();
        return channel;
    }

    /// Made on first use. Null when it belongs to another type than the one given.
    Channel* GetChannel( TypeHash eventId, const std::type_info* type );
    Channel* FindForSending( TypeHash eventId );

    void Push( Channel& channel, const Address& address, const void* event )
    {
        m_sendOrderVec.push_back( { &channel, channel.queue->Push( address, event, 1 ) } );
    }

    void SendDueEvents( float deltaTime );
    void EraseDelivered();

    UnorderedMap<TypeHash, Channel> m_channels;
    Vector<EventSendRecord> m_sendOrderVec;
    std::size_t m_deliveredCount = 0; // the records that the present update has delivered
    std::size_t m_dueCount = 0;       // and those that it delivers in all
    Vector<const std::type_info*> m_refusedTypes;
    MutualAccessDetector m_accessDetector;
};

/// Events for systems and component managers: all subscribers of a type get them.
struct SystemEventBusTraits
{
    using Address = NullBusAddress;
};

/// Events for one entity.
struct EntityEventBusTraits
{
    using Address = Entity;
};

/// Events about the components of one type, by the component id.
struct ComponentEventBusTraits
{
    using Address = int;
};

extern template class EventBus<SystemEventBusTraits>;
extern template class EventBus<EntityEventBusTraits>;
extern template class EventBus<ComponentEventBusTraits>;

using SystemEventBus = EventBus<SystemEventBusTraits>;
using EntityEventBus = EventBus<EntityEventBusTraits>;
using ComponentEventBus = EventBus<ComponentEventBusTraits>;

/// The buses of a world.
struct EventBusSet
{
    SystemEventBus m_systemBus;
    EntityEventBus m_entityBus;
    ComponentEventBus m_componentBus;
};

void UpdateEventBuses( EventBusSet& buses, float deltaTime );
void ClearEventBuses( EventBusSet& buses );

} // namespace Vorl
