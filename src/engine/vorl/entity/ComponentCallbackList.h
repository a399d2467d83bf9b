#pragma once

#include <algorithm>
#include <functional>

#include <vorl/base/Deque.h>
#include <vorl/entity/Entity.h>

namespace Vorl
{

/// Functions that are told about the components of a type, called in the order in which they were added.
/// They may add and remove others and themselves while they are called: who is added is called too, who is removed is
/// not called any more.
template<class... Arguments>
class ComponentCallbackList
{
public:
    using Callback = std::function<void( Entity, Arguments... )>;

    /// Returns the id of the entry: 1 for the first, then one more for each.
    std::uint32_t Add( Callback callback )
    {
        m_entries.push_back( { ++m_lastId, std::move( callback ) } );
        return m_lastId;
    }

    /// False when there is no entry of that id.
    bool Remove( std::uint32_t id )
    {
        const auto it = std::ranges::find( m_entries, id, &Entry::id );
        if ( it == m_entries.end() )
            return false;
        if ( m_rounds == 0 )
            m_entries.erase( it );
        else
            it->id = GONE; // it may be the one that runs
        return true;
    }

    bool IsEmpty() const { return m_entries.empty(); }

    void operator()( Entity ent, Arguments... arguments ) const
    {
        CallRenewed( []( const Arguments&... ) { return true; }, ent, arguments... );
    }

    /// The same for functions that may change what they are called with: `renew( arguments&... )` brings that up to
    /// date before each but the first, and ends it all with false.
    template<class Renew>
    void CallRenewed( Renew renew, Entity ent, Arguments... arguments ) const
    {
        const Round round{ *this };
        bool isFirst = true;
        for ( const Entry& entry : m_entries )
        {
            if ( entry.id == GONE )
                continue;
            if ( !isFirst && !renew( arguments... ) )
                return;
            isFirst = false;
            entry.callback( ent, arguments... );
        }
    }

private:
    static constexpr std::uint32_t GONE = ~0u;

    struct Entry
    {
        std::uint32_t id;
        Callback callback;
    };

    struct Round
    {
        explicit Round( const ComponentCallbackList& list ) : list( list ) { ++list.m_rounds; }
        ~Round()
        {
            if ( --list.m_rounds == 0 )
                list.m_entries.remove_if( []( const Entry& entry ) { return entry.id == GONE; } );
        }

        const ComponentCallbackList& list;
    };

    mutable List<Entry> m_entries; // whose elements stay in place when one is added
    std::uint32_t m_lastId = 0;
    mutable std::uint32_t m_rounds = 0; // that are under way
};

} // namespace Vorl
