#pragma once

#include <functional>

#include <vorl/base/Deque.h>
#include <vorl/base/SmallVector.h>
#include <vorl/base/UnorderedMap.h>
#include <vorl/base/Variant.h>
#include <vorl/event/EventQueue.h>
#include <vorl/report/Report.h>

namespace Vorl
{

/// Who has subscribed to events; see EventNode.
class EventNodeBase
{
protected:
    EventNodeBase() = default;
    ~EventNodeBase() = default;
    EventNodeBase( const EventNodeBase& ) = delete;
    EventNodeBase& operator=( const EventNodeBase& ) = delete;
};

/// The handlers of one event type on a bus.
template<class Address>
class EventHandlerContainerInterface
{
public:
    using Queue = EventQueueInterface<Address>;

    virtual ~EventHandlerContainerInterface() = default;

    /// Removes the handlers that a node has at an address, or those for all addresses when that is null. The
    /// last handler takes the place of one that goes.
    virtual void RemoveHandlers( const EventNodeBase& owner, const Address* address ) = 0;

    /// Calls the handlers with events from an array: those for all addresses with one event after the other,
    /// then those at the address, for one event after the other.
    virtual void Deliver( const Address& address, const void* events, int count ) = 0;

    /// The same with events that stay in their queue. Handlers may send more of them.
    virtual void DeliverQueued( const Queue& queue, int start, int count ) = 0;

    void DeliverAll( const Queue& queue ) { DeliverQueued( queue, 0, queue.GetEventCount() ); }
};

/// Handlers may subscribe and unsubscribe others, and themselves, while they are called. A new one is called
/// from the next event on.
template<class Event, class Address>
class EventHandlerContainer final : public EventHandlerContainerInterface<Address>
{
public:
    using Handler = std::function<void( const Event& )>;
    using Queue = EventQueueInterface<Address>;

    /// A null address stands for all.
    void AddHandler( const EventNodeBase& owner, const Address* address, Handler handler )
    {
        Entries& entries = address ? m_handlerMap[*address] : m_handlers;
        entries.push_back( { &owner, std::move( handler ) } );
    }

    void RemoveHandlers( const EventNodeBase& owner, const Address* address ) override
    {
        Entries* const entries = Find( address );
        if ( !entries )
            return;
        const UseScope scope( *this );
        for ( EventHandlerEntry& entry : *entries )
            if ( entry.owner == &owner )
                entry.owner = nullptr;
        m_changed.push_back( address ? Optional<Address>( *address ) : std::nullopt );
    }

    void Deliver( const Address& address, const void* events, int count ) override
    {
        const UseScope scope( *this );
        const Event* const first = static_cast<const Event*>( events );
        Call( m_handlers, first, count );
        if ( const Entries* entries = Find( &address ) )
            for ( int i = 0; i < count; ++i )
                Call( *entries, first + i, 1 );
    }

    void DeliverQueued( const Queue& queue, int start, int count ) override
    {
        VORL_ASSERT( start + count <= queue.GetEventCount() );
        if ( m_handlers.empty() && m_handlerMap.empty() )
            return;
        // The queue moves its events when it grows, so the handlers get copies.
        SmallVector<Event, 1> events;
        Address address{};
        queue.VisitEvents(
            [&]( const Address& next, const void* event )
            {
                if ( next != address && !events.empty() )
                {
                    Deliver( address, events.data(), int( events.size() ) );
                    events.clear();
                }
                address = next;
                events.push_back( *static_cast<const Event*>( event ) );
            },
            start, count );
        Deliver( address, events.data(), int( events.size() ) );
    }

private:
    struct EventHandlerEntry
    {
        const EventNodeBase* owner; ///< null when the handler has been removed
        Handler handler;
    };

    using Entries = List<EventHandlerEntry>; // whose elements stay in place when one is added

    /// While one lives, handlers that were removed keep their place.
    class UseScope
    {
    public:
        explicit UseScope( EventHandlerContainer& container )
            : m_container( container )
        {
            ++m_container.m_useCount;
        }

        ~UseScope()
        {
            if ( m_container.m_useCount == 1 )
                m_container.EraseRemoved();
            --m_container.m_useCount;
        }

    private:
        EventHandlerContainer& m_container;
    };

    Entries* Find( const Address* address )
    {
        if ( !address )
            return &m_handlers;
        const auto it = m_handlerMap.find( *address );
        return it != m_handlerMap.end() ? &it->second : nullptr;
    }

    static void Call( const Entries& entries, const Event* events, int count )
    {
        std::size_t entryCount = entries.size();
        for ( auto entry = entries.begin(); entryCount > 0; ++entry, --entryCount )
            for ( int i = 0; i < count && entry->owner; ++i )
                entry->handler( events[i] );
    }

    void EraseRemoved()
    {
        while ( !m_changed.empty() )
        {
            const Optional<Address> address = m_changed.back();
            m_changed.pop_back();
            if ( Entries* const entries = Find( address ? &*address : nullptr ) )
            {
                for ( auto entry = entries->begin(); entry != entries->end(); )
                    if ( entry->owner )
                        ++entry;
                    else
                    {
                        if ( &*entry != &entries->back() )
                            *entry = std::move( entries->back() );
                        else
                            entry = entries->end();
                        entries->pop_back();
                    }
                if ( address && entries->empty() )
                    m_handlerMap.erase( *address );
            }
        }
    }

    Entries m_handlers; // for all addresses
    UnorderedMap<Address, Entries> m_handlerMap;
    int m_useCount = 0;
    Vector<Optional<Address>> m_changed; // where handlers are to be erased
};

} // namespace Vorl
