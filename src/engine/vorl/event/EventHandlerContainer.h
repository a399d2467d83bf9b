#pragma once

#include <functional>

#include <vorl/base/Deque.h>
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

/// Reports the exception that is being handled as that of an event's handler.
void ReportFailedEventHandler( const char* eventName );

/// Gets an event of the type that it was subscribed for.
using EventHandler = std::function<void( const void* event )>;

/// The handlers of one event type on a bus. They may subscribe and unsubscribe others, and themselves, while
/// they are called; a new one is called from the next event on. What one throws is reported, and the next is
/// called.
template<class Address>
class EventHandlerContainer final : public EventReceiver<Address>
{
public:
    /// A null address stands for all.
    void AddHandler( const EventNodeBase& owner, const Address* address, EventHandler handler )
    {
        Entries& entries = address ? m_handlerMap[*address] : m_handlers;
        entries.push_back( { &owner, std::move( handler ) } );
    }

    /// Removes the handlers that a node has at an address, or those for all addresses when that is null. The
    /// last handler takes the place of one that goes.
    void RemoveHandlers( const EventNodeBase& owner, const Address* address )
    {
        Entries* const entries = Find( address );
        if ( !entries || entries->empty() )
            return;
        const UseScope scope( *this );
        for ( EventHandlerEntry& entry : *entries )
            if ( entry.owner == &owner )
                entry.owner = nullptr;
        m_changed.push_back( address ? Optional<Address>( *address ) : std::nullopt );
    }

    bool IsEmpty() const { return m_handlers.empty() && m_handlerMap.empty(); }

    /// Calls the handlers for all addresses, then those at the address.
    void Deliver( const Address& address, const void* event, const char* eventName ) override
    {
        const UseScope scope( *this );
        Call( m_handlers, event, eventName );
        if ( const Entries* entries = Find( &address ) )
            Call( *entries, event, eventName );
    }

private:
    struct EventHandlerEntry
    {
        const EventNodeBase* owner; ///< null when the handler has been removed
        EventHandler handler;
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

    static void Call( const Entries& entries, const void* event, const char* eventName )
    {
        std::size_t entryCount = entries.size();
        for ( auto entry = entries.begin(); entryCount > 0; ++entry, --entryCount )
            try
            {
                if ( entry->owner )
                    entry->handler( event );
            }
            catch ( ... )
            {
                ReportFailedEventHandler( eventName );
            }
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
