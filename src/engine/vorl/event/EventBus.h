#pragma once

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
/// For one thread at a time. Systems that run beside others send through their command buffer.
template<class Traits>
class EventBus
{
public:
    using Address = typename Traits::Address;
    using Queue = EventQueueInterface<Address>;

    template<class Event>
    void Send( const Event& event, const Address& address = Address() )
    {
        Push( GetOrCreateChannel<EventQueue<Event, Address>>(), address, &event );
    }

    /// For callers that know the event by the hash of its type only. Without a queue for the type the event is
    /// dropped, and the log tells.
    void SendById( TypeHash eventId, const void* event, const Address& address = Address() )
    {
        if ( Channel* const channel = FindForSending( eventId ) )
            Push( *channel, address, event );
    }

    /// Sends it with the first update that finds the delay used up by the updates before it.
    void SendDelayedById(
        TypeHash eventId, const void* event, float delay, const Address& address = Address() )
    {
        if ( Channel* const channel = FindForSending( eventId ) )
            channel->queue->PushDelayed( address, event, 1, delay );
    }

    /// The queue of an event type. The first request decides on its kind: see EventQueueAddressPolicyGlobal.
    template<class QueueType>
    Queue& GetOrCreateEventQueue()
    {
        return *GetOrCreateChannel<QueueType>().queue;
    }

    /// For event nodes: a null address stands for all.
    template<class Event>
    void AddHandler(
        const EventNodeBase& owner, const Address* address, std::function<void( const Event& )> handler )
    {
        using Container = EventHandlerContainer<Event, Address>;
        UniquePtr<EventHandlerContainerInterface<Address>>& handlers =
            m_channels[GetTypeHash<Event>()].handlers;
        if ( !handlers )
            handlers = MakeUnique<Container>();
        static_cast<Container&>( *handlers ).AddHandler( owner, address, std::move( handler ) );
    }

    void RemoveHandlers( const EventNodeBase& owner, const Address* address )
    {
        for ( auto& [id, channel] : m_channels )
            if ( channel.handlers )
                channel.handlers->RemoveHandlers( owner, address );
    }

    void Update( float deltaTime );

    /// Calls the function with ( TypeHash eventId, const Address&, const void* event, float delay ) for every
    /// event that waits: first those that were sent, in that order, then the delayed ones.
    template<class Function>
    void VisitEvents( Function&& function ) const;

private:
    /// What belongs to one event type.
    struct Channel
    {
        UniquePtr<Queue> queue;
        UniquePtr<EventHandlerContainerInterface<Address>> handlers;
        int deliveredCount = 0; ///< events delivered by the present update, which are still in the queue
    };

    struct EventSendRecord
    {
        Channel* channel;
        int index;
    };

    template<class QueueType>
    Channel& GetOrCreateChannel()
    {
        Channel& channel = m_channels[QueueType::cEventId];
        if ( !channel.queue ) [[unlikely]]
            channel.queue = MakeUnique<QueueType>();
        return channel;
    }

    Channel* FindForSending( TypeHash eventId )
    {
        const auto it = m_channels.find( eventId );
        if ( it != m_channels.end() && it->second.queue )
            return &it->second;
        if ( IsLoggingEnabled() )
            LogWithLocation( "Cannot send event because event queue for this event id hasn't been created" );
        return nullptr;
    }

    void Push( Channel& channel, const Address& address, const void* event )
    {
        m_sendOrderVec.push_back( { &channel, channel.queue->Push( address, event, 1 ) } );
    }

    void EraseDelivered( std::size_t recordCount );

    UnorderedMap<TypeHash, Channel> m_channels;
    Vector<EventSendRecord> m_sendOrderVec;
};

template<class Traits>
void EventBus<Traits>::Update( float deltaTime )
{
    for ( auto& [id, channel] : m_channels )
        if ( channel.queue )
        {
            channel.queue->VisitDelayedEvents(
                [&]( const Address& address, const void* event, float delay )
                {
                    if ( delay <= 0 )
                        Push( channel, address, event );
                } );
            channel.queue->UpdateDelays( deltaTime );
        }

    // What has been delivered goes also when a handler throws; the rest waits for the next update then.
    struct Delivered
    {
        ~Delivered() { bus.EraseDelivered( count ); }

        EventBus& bus;
        std::size_t count = 0;
    } delivered{ *this };

    for ( const std::size_t count = m_sendOrderVec.size(); delivered.count < count; )
    {
        const EventSendRecord record = m_sendOrderVec[delivered.count++];
        record.channel->deliveredCount = record.index + 1;
        if ( record.channel->handlers )
            record.channel->handlers->DeliverQueued( *record.channel->queue, record.index, 1 );
    }
}

template<class Traits>
void EventBus<Traits>::EraseDelivered( std::size_t recordCount )
{
    m_sendOrderVec.erase( m_sendOrderVec.begin(), m_sendOrderVec.begin() + recordCount );
    for ( EventSendRecord& record : m_sendOrderVec )
        record.index -= record.channel->deliveredCount;
    for ( auto& [id, channel] : m_channels )
        if ( const int count = std::exchange( channel.deliveredCount, 0 ) )
            channel.queue->EraseFront( count );
}

template<class Traits>
template<class Function>
void EventBus<Traits>::VisitEvents( Function&& function ) const
{
    for ( const EventSendRecord& record : m_sendOrderVec )
    {
        const auto item = record.channel->queue->GetEvent( record.index );
        function( record.channel->queue->GetEventId(), item.address, item.event, 0.0f );
    }
    for ( const auto& [id, channel] : m_channels )
        if ( channel.queue )
            channel.queue->VisitDelayedEvents( [&, id = id]( const Address& address, const void* event,
                                                   float delay ) { function( id, address, event, delay ); } );
}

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

inline void UpdateEventBuses( EventBusSet& buses, float deltaTime )
{
    buses.m_systemBus.Update( deltaTime );
    buses.m_entityBus.Update( deltaTime );
    buses.m_componentBus.Update( deltaTime );
}

} // namespace Vorl
