#pragma once

#include <algorithm>

#include <vorl/base/Vector.h>
#include <vorl/memory/UniquePtr.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// The address of all: of every event on a bus without addresses, and elsewhere of those who want the events
/// of all addresses.
struct NullBusAddress
{
    constexpr std::uint32_t GetHash() const { return 0; }

    constexpr bool operator==( const NullBusAddress& ) const = default;
};

/// Who takes events from a queue.
template<class Address>
class EventReceiver
{
public:
    virtual void Deliver( const Address& address, const void* event, const char* eventName ) = 0;

protected:
    ~EventReceiver() = default;
};

/// The events of one type that wait on a bus: those that were sent, oldest first, and those whose delay has
/// not run out. Events are handed out by their address in the queue, which is good until the queue changes.
template<class Address>
class EventQueueInterface
{
public:
    struct Item
    {
        Address address;
        const void* event;
        float delay = 0;
    };

    virtual ~EventQueueInterface() = default;

    /// The hash of the event type's name.
    virtual TypeHash GetEventId() const = 0;

    /// Appends events from an array. Returns the index of the first.
    virtual int Push( const Address& address, const void* events, int count ) = 0;
    virtual void PushDelayed( const Address& address, const void* events, int count, float delay ) = 0;

    virtual int GetEventCount() const = 0;
    virtual int GetDelayedEventCount() const = 0;
    virtual Item GetEvent( int index ) const = 0;
    virtual Item GetDelayedEvent( int index ) const = 0;

    /// Hands a copy of an event on, so that the receiver may change the queue.
    virtual void Deliver( EventReceiver<Address>& receiver, int index ) const = 0;

    /// Removes the oldest events.
    virtual void EraseFront( int count ) = 0;

    /// Removes the delayed events that are due and brings the others nearer.
    virtual void UpdateDelays( float deltaTime ) = 0;

    virtual void ClearDelayed() = 0;

    /// A queue of the same kind with copies of the events, without the delayed ones.
    virtual UniquePtr<EventQueueInterface> Clone() const = 0;

    /// Removes the events, but not the delayed ones. For queues without a bus, which keeps its own account.
    void Clear() { EraseFront( GetEventCount() ); }

    /// Calls the function with ( const Address&, const void* event ) for up to `count` events from `start` on.
    template<class Function>
    void VisitEvents( Function&& function, int start, int count ) const
    {
        const int end = start + std::min( count, GetEventCount() - start );
        for ( int index = start; index < end; ++index )
        {
            const Item item = GetEvent( index );
            function( item.address, item.event );
        }
    }

    /// Calls the function with ( const Address&, const void* event, float delay ) for every delayed event.
    template<class Function>
    void VisitDelayedEvents( Function&& function ) const
    {
        for ( int index = 0; index < GetDelayedEventCount(); ++index )
        {
            const Item item = GetDelayedEvent( index );
            function( item.address, item.event, item.delay );
        }
    }
};

/// The queue of an event type. What it keeps of the addresses is the address itself or nothing: then all
/// events have the null address.
template<class Event, class Address, class Kept = Address>
class EventQueue final : public EventQueueInterface<Address>
{
    using Interface = EventQueueInterface<Address>;
    using typename Interface::Item;

public:
    using EventType = Event;

    TypeHash GetEventId() const override { return GetTypeHash<Event>(); }

    int Push( const Address& address, const void* events, int count ) override
    {
        const int first = GetEventCount();
        for ( int i = 0; i < count; ++i )
            m_eventVec.push_back(
                { ConvertAddress<Kept>( address ), static_cast<const Event*>( events )[i] } );
        return first;
    }

    void PushDelayed( const Address& address, const void* events, int count, float delay ) override
    {
        for ( int i = 0; i < count; ++i )
            m_delayedEventVec.push_back(
                { { ConvertAddress<Kept>( address ), static_cast<const Event*>( events )[i] }, delay } );
    }

    int GetEventCount() const override { return int( m_eventVec.size() ); }

    int GetDelayedEventCount() const override { return int( m_delayedEventVec.size() ); }

    Item GetEvent( int index ) const override
    {
        const Entry& entry = m_eventVec[index];
        return { ConvertAddress<Address>( entry.address ), &entry.event };
    }

    Item GetDelayedEvent( int index ) const override
    {
        const DelayedEntry& entry = m_delayedEventVec[index];
        return { ConvertAddress<Address>( entry.address ), &entry.event, entry.delay };
    }

    void Deliver( EventReceiver<Address>& receiver, int index ) const override
    {
        const Entry entry = m_eventVec[index];
        receiver.Deliver( ConvertAddress<Address>( entry.address ), &entry.event, GetTypeName<Event>() );
    }

    void EraseFront( int count ) override
    {
        m_eventVec.erase( m_eventVec.begin(), m_eventVec.begin() + std::min( count, GetEventCount() ) );
    }

    void UpdateDelays( float deltaTime ) override
    {
        const auto isDue = []( const DelayedEntry& entry ) { return entry.delay <= 0; };
        m_delayedEventVec.erase( std::remove_if( m_delayedEventVec.begin(), m_delayedEventVec.end(), isDue ),
            m_delayedEventVec.end() );
        for ( DelayedEntry& entry : m_delayedEventVec )
            entry.delay -= deltaTime;
    }

    void ClearDelayed() override { m_delayedEventVec.clear(); }

    UniquePtr<Interface> Clone() const override
    {
        auto queue = MakeUnique<EventQueue>();
        queue->m_eventVec = m_eventVec;
        return queue;
    }

private:
    struct Entry
    {
        [[no_unique_address]] Kept address;
        Event event;
    };

    struct DelayedEntry : Entry
    {
        float delay;
    };

    template<class To, class From>
    static To ConvertAddress( const From& address )
    {
        if constexpr ( std::is_same_v<To, From> )
            return address;
        else
            return {};
    }

    Vector<Entry> m_eventVec;
    Vector<DelayedEntry> m_delayedEventVec;
};

/// The two kinds of queues that a bus can have for an event type: one that tells addresses apart, which is
/// the usual one, and one that does not.
template<class Bus, class Event>
using EventQueueAddressPolicyId = EventQueue<Event, typename Bus::Address>;
template<class Bus, class Event>
using EventQueueAddressPolicyGlobal = EventQueue<Event, typename Bus::Address, NullBusAddress>;

} // namespace Vorl
