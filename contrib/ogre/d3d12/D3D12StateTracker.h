#pragma once

#include <span>

#include <contrib/ogre/d3d12/D3D12Resource.h>

namespace Ogre
{

/// What one recording uses, and in which states. It knows nothing of other recordings, so many can be made at once:
/// a resource's first use only notes the state that it needs, and the submission sees to that.
///
///     states.require( states.hold( texture ), D3D12_RESOURCE_STATE_RENDER_TARGET );
///     states.flushBarriers( [&]( auto barriers ) { list->ResourceBarrier( barriers.size(), barriers.data() ); } );
class D3D12StateTracker
{
public:
    /// Names a resource until `clear`.
    using Use = std::uint32_t;
    using Barriers = Vorl::Vector<D3D12_RESOURCE_BARRIER>;

    /// The state of what has only been held: one that nothing can be in.
    static constexpr auto cAnyState = D3D12_RESOURCE_STATE_RENDER_TARGET | D3D12_RESOURCE_STATE_DEPTH_WRITE;

    struct Entry
    {
        D3D12ResourcePtr resource;
        D3D12_RESOURCE_STATES first = cAnyState;
        D3D12_RESOURCE_STATES last = cAnyState;
        D3D12_RESOURCE_STATES issued = cAnyState; ///< as of the last flush
        bool pending = false;
        bool ordersWrites = false; ///< the next flush has to
    };

    /// Keeps the resource alive until `clear`.
    Use hold( D3D12Resource& resource )
    {
        for ( std::size_t at = getHome( resource );; at = ( at + 1 ) & ( m_slots.size() - 1 ) )
        {
            const Slot& slot = m_slots.data()[at];
            if ( slot.resource == &resource )
                return slot.use;
            if ( !slot.resource )
                return add( resource );
        }
    }

    /// Has the resource in that state after the next flush. Unordered access that follows unordered access waits for
    /// it, unless `mayOverlap`.
    void require( Use use, D3D12_RESOURCE_STATES state, bool mayOverlap = false )
    {
        if ( m_entries.data()[use].last != state || state == D3D12_RESOURCE_STATE_UNORDERED_ACCESS )
            change( use, state, mayOverlap );
    }

    /// What follows the next flush waits for unordered writes to the resource.
    void orderWrites( Use use );

    /// Calls `issue` with the barriers that are due, if any.
    template<class Issue>
    void flushBarriers( Issue issue )
    {
        if ( !m_pending.empty() && collectBarriers() )
            issue( std::span<const D3D12_RESOURCE_BARRIER>( m_barriers.data(), m_barriers.size() ) );
    }

    /// Grows whenever a resource leaves a state: what was bound earlier may have to be required again.
    std::uint64_t getChangeCount() const { return m_changeCount; }

    /// Ends this recording with the states that the next one begins with.
    void prepareFor( const D3D12StateTracker& next );

    /// At submission: adds the barriers from the resources' present states to those needed first, and between unordered
    /// writes of this recording and earlier ones, and leaves the resources in their last states.
    void takeOverStates( Barriers& barriers ) const;

    const Vorl::Vector<Entry>& getEntries() const { return m_entries; }

    /// Lets go of everything but its memory.
    void clear();

private:
    struct Slot
    {
        const D3D12Resource* resource = nullptr;
        Use use = 0;
    };

    std::size_t getHome( const D3D12Resource& resource ) const
    {
        return ( reinterpret_cast<std::uintptr_t>( &resource ) * 0x9E3779B97F4A7C15 >> 32 ) &
               ( m_slots.size() - 1 );
    }

    Use add( D3D12Resource& resource );
    void insert( Use use );
    void change( Use use, D3D12_RESOURCE_STATES state, bool mayOverlap );
    Entry& makePending( Use use );
    bool collectBarriers();

    Vorl::Vector<Entry> m_entries;
    Vorl::Vector<Slot> m_slots = Vorl::Vector<Slot>( 64 ); ///< a hash table, at most half full
    Vorl::Vector<Use> m_pending;
    Barriers m_barriers;
    std::uint64_t m_changeCount = 0;
};

} // namespace Ogre
