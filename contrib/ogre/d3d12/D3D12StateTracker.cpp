#include <contrib/ogre/d3d12/D3D12StateTracker.h>

#include <algorithm>
#include <utility>

namespace Ogre
{
namespace
{

D3D12_RESOURCE_BARRIER makeTransition(
    const D3D12Resource& resource, D3D12_RESOURCE_STATES before, D3D12_RESOURCE_STATES after )
{
    constexpr UINT cDepthPlane = 0;
    const UINT part = resource.getKind() == D3D12Resource::Kind::Depth
                          ? cDepthPlane
                          : D3D12_RESOURCE_BARRIER_ALL_SUBRESOURCES;
    return { .Type = D3D12_RESOURCE_BARRIER_TYPE_TRANSITION,
        .Transition = { resource.get(), part, before, after } };
}

D3D12_RESOURCE_BARRIER makeWriteBarrier( const D3D12Resource& resource )
{
    return { .Type = D3D12_RESOURCE_BARRIER_TYPE_UAV, .UAV = { resource.get() } };
}

} // namespace

D3D12StateTracker::Use D3D12StateTracker::add( D3D12Resource& resource )
{
    const auto use = Use( m_entries.size() );
    m_entries.push_back( { resource.shared_from_this() } );
    if ( 2 * m_entries.size() > m_slots.size() )
    {
        m_slots.assign( 2 * m_slots.size(), {} );
        for ( Use earlier = 0; earlier < use; ++earlier )
            insert( earlier );
    }
    insert( use );
    return use;
}

void D3D12StateTracker::insert( Use use )
{
    const D3D12Resource& resource = *m_entries[use].resource;
    std::size_t at = getHome( resource );
    while ( m_slots[at].resource )
        at = ( at + 1 ) & ( m_slots.size() - 1 );
    m_slots[at] = { &resource, use };
}

void D3D12StateTracker::change( Use use, D3D12_RESOURCE_STATES state, bool mayOverlap )
{
    Entry& entry = m_entries[use];
    if ( entry.last == cAnyState || entry.resource->getKind() == D3D12Resource::Kind::Fixed )
    {
        entry.first = entry.last = entry.issued = state;
        return;
    }
    // Also when it has been away from unordered access since the last flush, which no barrier will tell.
    if ( state == D3D12_RESOURCE_STATE_UNORDERED_ACCESS && entry.issued == state &&
         ( !mayOverlap || entry.last != state ) )
        orderWrites( use );
    if ( entry.last != state )
    {
        makePending( use ).last = state;
        ++m_changeCount;
    }
}

void D3D12StateTracker::orderWrites( Use use )
{
    makePending( use ).ordersWrites = true;
}

D3D12StateTracker::Entry& D3D12StateTracker::makePending( Use use )
{
    if ( !std::exchange( m_entries[use].pending, true ) )
        m_pending.push_back( use );
    return m_entries[use];
}

bool D3D12StateTracker::collectBarriers()
{
    m_barriers.clear();
    for ( const Use use : m_pending )
    {
        Entry& entry = m_entries[use];
        if ( entry.issued != entry.last ) // which orders writes too
            m_barriers.push_back( makeTransition( *entry.resource, entry.issued, entry.last ) );
        else if ( entry.ordersWrites )
            m_barriers.push_back( makeWriteBarrier( *entry.resource ) );
        entry.issued = entry.last;
        entry.pending = entry.ordersWrites = false;
    }
    m_pending.clear();
    return !m_barriers.empty();
}

void D3D12StateTracker::prepareFor( const D3D12StateTracker& next )
{
    // Back buffers are left to the submission: whoever holds one is left out when its window changes.
    using enum D3D12Resource::Kind;
    for ( const Entry& entry : next.m_entries )
        if ( const auto kind = entry.resource->getKind();
             entry.first != cAnyState && kind != Fixed && kind != BackBuffer )
            require( hold( *entry.resource ), entry.first );
}

void D3D12StateTracker::takeOverStates( Barriers& barriers ) const
{
    for ( const Entry& entry : m_entries )
    {
        D3D12Resource& resource = *entry.resource;
        if ( entry.first == cAnyState || resource.getKind() == D3D12Resource::Kind::Fixed )
            continue;
        if ( resource.state != entry.first )
            barriers.push_back( makeTransition( resource, resource.state, entry.first ) );
        else if ( entry.first ==
                  D3D12_RESOURCE_STATE_UNORDERED_ACCESS ) // an earlier recording may have written it
            barriers.push_back( makeWriteBarrier( resource ) );
        resource.state = entry.issued;
    }
}

void D3D12StateTracker::clear()
{
    std::ranges::fill( m_slots, Slot() );
    m_entries.clear();
    m_pending.clear();
}

} // namespace Ogre
