#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>

#include <vorl/base/Vector.h>
#include <vorl/memory/SharedPtr.h>

namespace Vorl
{

template<class Signature>
class CallbackList;

/// Functions that want to know of something, called in the order in which they were added:
///
///     CallbackList<bool( int )> clicked;
///     clicked.Add( []( int button ) { return button == 0; } );
///     const bool isTaken = clicked.Call( 0 ).value_or( false );
///
/// They are called under the list's lock, so that a function is not running any more once another thread
/// has removed it. A function may add and remove entries itself and start another round: what was removed
/// is not called any more, what was added is called from the next round on.
template<class Result, class... Arguments>
class CallbackList<Result( Arguments... )>
{
public:
    using Callback = std::function<Result( Arguments... )>;

    /// Returns the id under which the function can be removed.
    std::uint32_t Add( Callback callback )
    {
        const std::lock_guard lock( m_mutex );
        m_entries.push_back( { ++m_lastId, MakeShared<Callback>( std::move( callback ) ) } );
        return m_lastId;
    }

    /// False when there is no entry of that id.
    bool Remove( std::uint32_t id )
    {
        const std::lock_guard lock( m_mutex );
        const auto entry = FindFrom( id );
        if ( entry == m_entries.end() || entry->id != id )
            return false;
        m_entries.erase( entry );
        return true;
    }

    void Clear()
    {
        const std::lock_guard lock( m_mutex );
        m_entries.clear();
    }

    bool empty() const
    {
        const std::lock_guard lock( m_mutex );
        return m_entries.empty();
    }

    /// Calls them all. Where they have results, it answers the last one: nothing when none was called.
    auto Call( Arguments... arguments )
    {
        if constexpr ( std::is_void_v<Result> )
            ForEach( [&]( const Callback& callback ) { callback( arguments... ); } );
        else
        {
            std::optional<Result> last;
            ForEach( [&]( const Callback& callback ) { last = callback( arguments... ); } );
            return last;
        }
    }

    /// Passes every function to `call`, which calls it with the arguments as they are at that moment, and has
    /// each result.
    template<class Caller>
    void ForEach( Caller call )
    {
        const std::lock_guard lock( m_mutex );
        const std::uint32_t lastId = m_lastId;
        std::uint32_t nextId = 0;
        for ( ;; )
        {
            const auto entry = FindFrom( nextId );
            if ( entry == m_entries.end() || entry->id > lastId )
                return;
            nextId = entry->id + 1;
            const SharedPtr<Callback> callback = entry->callback; // it may remove itself
            call( *callback );
        }
    }

private:
    struct Entry
    {
        std::uint32_t id;
        SharedPtr<Callback> callback;
    };

    /// The first entry with this or a higher id.
    auto FindFrom( std::uint32_t id )
    {
        return std::lower_bound( m_entries.begin(), m_entries.end(), id,
            []( const Entry& entry, std::uint32_t key ) { return entry.id < key; } );
    }

    mutable std::recursive_mutex m_mutex;
    Vector<Entry> m_entries; // ordered by id
    std::uint32_t m_lastId = 0;
};

} // namespace Vorl
