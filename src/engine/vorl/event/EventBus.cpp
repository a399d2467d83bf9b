#include <vorl/event/EventBus.h>

#include <vorl/entity/NameClash.h>

namespace Vorl
{

using ExclusiveScope = MutualAccessDetector::ExclusiveScope;

template<class Traits>
EventBus<Traits>::EventBus() = default;

template<class Traits>
EventBus<Traits>::~EventBus() = default;

template<class Traits>
auto EventBus<Traits>::GetChannel( TypeHash eventId, const std::type_info* type ) -> Channel*
{
    Channel& channel = m_channels[eventId];
    if ( !channel.type )
        channel.type = type;
    if ( !type || *channel.type == *type ) [[likely]]
        return &channel;
    if ( std::ranges::count( m_refusedTypes, type ) == 0 )
    {
        m_refusedTypes.push_back( type );
        ReportNameClash( "events", *channel.type, *type );
    }
    return nullptr;
}

template<class Traits>
bool EventBus<Traits>::HasQueue( TypeHash eventId ) const
{
    const auto it = m_channels.find( eventId );
    return it != m_channels.end() && it->second.queue;
}

template<class Traits>
auto EventBus<Traits>::FindForSending( TypeHash eventId ) -> Channel*
{
    if ( HasQueue( eventId ) )
        return &m_channels[eventId];
    if ( IsLoggingEnabled() )
        LogWithLocation( "Cannot send event because event queue for this event id hasn't been created" );
    return nullptr;
}

template<class Traits>
void EventBus<Traits>::SendById( TypeHash eventId, const void* event, const Address& address )
{
    const ExclusiveScope scope( m_accessDetector );
    if ( Channel* const channel = FindForSending( eventId ) )
        Push( *channel, address, event );
}

template<class Traits>
void EventBus<Traits>::SendDelayedById(
    TypeHash eventId, const void* event, float delay, const Address& address )
{
    const ExclusiveScope scope( m_accessDetector );
    if ( Channel* const channel = FindForSending( eventId ) )
        channel->queue->PushDelayed( address, event, 1, delay );
}

template<class Traits>
bool EventBus<Traits>::AddHandlerById( TypeHash eventId, const EventNodeBase& owner, const Address* address,
    EventHandler handler, const std::type_info* type )
{
    const ExclusiveScope scope( m_accessDetector );
    Channel* const channel = GetChannel( eventId, type );
    if ( channel )
        channel->handlers.AddHandler( owner, address, std::move( handler ) );
    return channel;
}

template<class Traits>
void EventBus<Traits>::RemoveHandlers( const EventNodeBase& owner, const Address* address )
{
    for ( auto& [id, channel] : m_channels )
        channel.handlers.RemoveHandlers( owner, address );
}

template<class Traits>
void EventBus<Traits>::Update( float deltaTime )
{
    SendDueEvents( deltaTime );
    for ( m_dueCount = m_sendOrderVec.size(); m_deliveredCount < m_dueCount; )
    {
        const auto [channel, index] = m_sendOrderVec[m_deliveredCount++];
        channel->deliveredCount = index + 1;
        if ( !channel->handlers.IsEmpty() )
            channel->queue->Deliver( channel->handlers, index );
    }
    EraseDelivered();
}

template<class Traits>
void EventBus<Traits>::SendDueEvents( float deltaTime )
{
    const ExclusiveScope scope( m_accessDetector );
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
}

template<class Traits>
void EventBus<Traits>::EraseDelivered()
{
    const ExclusiveScope scope( m_accessDetector );
    m_sendOrderVec.erase( m_sendOrderVec.begin(), m_sendOrderVec.begin() + m_deliveredCount );
    m_deliveredCount = m_dueCount = 0;
    for ( EventSendRecord& record : m_sendOrderVec )
        record.index -= record.channel->deliveredCount;
    for ( auto& [id, channel] : m_channels )
        if ( const int count = std::exchange( channel.deliveredCount, 0 ) )
            channel.queue->EraseFront( count );
}

template<class Traits>
void EventBus<Traits>::Clear()
{
    const ExclusiveScope scope( m_accessDetector );
    m_sendOrderVec.clear();
    m_deliveredCount = m_dueCount = 0;
    for ( auto& [id, channel] : m_channels )
        if ( channel.queue )
        {
            channel.queue->Clear();
            channel.queue->ClearDelayed();
            channel.deliveredCount = 0;
        }
}

template<class Traits>
void EventBus<Traits>::VisitEvents(
    const std::function<void( TypeHash, const Address&, const void*, float )>& function ) const
{
    for ( std::size_t i = m_deliveredCount; i < m_sendOrderVec.size(); ++i )
    {
        const auto [channel, index] = m_sendOrderVec[i];
        const auto item = channel->queue->GetEvent( index );
        function( channel->queue->GetEventId(), item.address, item.event, 0.0f );
    }
    for ( const auto& [id, channel] : m_channels )
        if ( channel.queue )
            channel.queue->VisitDelayedEvents( [&, id = id]( const Address& address, const void* event,
                                                   float delay ) { function( id, address, event, delay ); } );
}

template class EventBus<SystemEventBusTraits>;
template class EventBus<EntityEventBusTraits>;
template class EventBus<ComponentEventBusTraits>;

void UpdateEventBuses( EventBusSet& buses, float deltaTime )
{
    buses.m_systemBus.Update( deltaTime );
    buses.m_entityBus.Update( deltaTime );
    buses.m_componentBus.Update( deltaTime );
}

void ClearEventBuses( EventBusSet& buses )
{
    buses.m_systemBus.Clear();
    buses.m_entityBus.Clear();
    buses.m_componentBus.Clear();
}

} // namespace Vorl
