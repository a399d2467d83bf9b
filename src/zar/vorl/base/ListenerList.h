#pragma once

#include <functional>

#include <vorl/base/EraseIf.h>
#include <vorl/base/Vector.h>

namespace Vorl
{

/// Objects that want to know of something, called in the order in which they were added:
///
///     ListenerList<DoorListener> listeners;
///     listeners.Add( guard );
///     listeners.Call( &DoorListener::OnOpened, door );
///
/// It belongs to one thread at a time. A listener may add and remove others and itself, and start another round: who
/// was removed is not called any more, who was added is called from the next round on.
template<class Listener>
class ListenerList
{
public:
    /// One that is added twice is called twice.
    void Add( Listener& listener )
    {
        if ( m_rounds == 0 )
            EraseIf( m_listeners, std::logical_not<>() );
        m_listeners.push_back( &listener );
    }

    /// Removes the first such entry; false when there is none.
    bool Remove( const Listener& listener )
    {
        const auto found = std::ranges::find( m_listeners, &listener );
        if ( found == m_listeners.end() )
            return false;
        *found = nullptr; // the others may be being called: they keep their places
        return true;
    }

    bool Contains( const Listener& listener ) const
    {
        return std::ranges::find( m_listeners, &listener ) != m_listeners.end();
    }

    /// Calls a member of each listener, or a function with each.
    template<class Function, class... Arguments>
    void Call( Function function, Arguments&&... arguments ) const
    {
        const Round round{ ++m_rounds };
        for ( std::size_t i = 0, end = m_listeners.size(); i < end; ++i )
            if ( m_listeners[i] )
                std::invoke( function, *m_listeners[i], arguments... );
    }

private:
    struct Round
    {
        ~Round() { --rounds; }

        int& rounds;
    };

    Vector<Listener*> m_listeners; ///< null where one has gone
    mutable int m_rounds = 0;      ///< that are under way
};

} // namespace Vorl
