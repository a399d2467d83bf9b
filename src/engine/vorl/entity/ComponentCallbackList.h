#pragma once

#include <algorithm>
#include <functional>

#include <vorl/base/Deque.h>
#include <vorl/entity/Entity.h>

namespace Vorl
{

/// Functions that are told about the components of a type, called in the order in which they were added.
/// One that is added by another while they are called is called too.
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

    /// False when there is no entry of that id. Not to be called by the functions.
    bool Remove( std::uint32_t id )
    {
        const auto it = std::ranges::find( m_entries, id, &Entry::id );
        if ( it == m_entries.end() )
            return false;
        m_entries.erase( it );
        return true;
    }

    bool IsEmpty() const { return m_entries.empty(); }

    void operator()( Entity ent, Arguments... arguments ) const
    {
        for ( const Entry& entry : m_entries )
            entry.callback( ent, arguments... );
    }

    /// The same for functions that may change what they are called with: `renew( arguments&... )` brings that up to
    /// date before each but the first, and ends it all with false.
    template<class Renew>
    void CallRenewed( Renew renew, Entity ent, Arguments... arguments ) const
    {
        for ( auto entry = m_entries.begin(); entry != m_entries.end(); )
        {
            entry->callback( ent, arguments... );
            if ( ++entry != m_entries.end() && !renew( arguments... ) )
                return;
        }
    }

private:
    struct Entry
    {
        std::uint32_t id;
        Callback callback;
    };

    List<Entry> m_entries; // whose elements stay in place when one is added
    std::uint32_t m_lastId = 0;
};

} // namespace Vorl
