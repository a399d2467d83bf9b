#include "Solver.h"

#include "Relay.h"

#include <algorithm>
#include <array>
#include <bit>
#include <numeric>

#include <BulletCollision/NarrowPhaseCollision/btPersistentManifold.h>
#include <BulletDynamics/ConstraintSolver/btContactSolverInfo.h>

namespace physx::detail
{

namespace
{

/// Small islands are solved together until they have so many touches: it takes many to fill the lanes.
constexpr std::uint32_t cLotTouches = 32;

/// An island of more is shared out.
constexpr std::uint32_t cManyTouches = 1024;

/// An island with so many touches for each of those on the ground is a high stack: weights go only a little way down it
/// in one round, so that it takes some for each touch, or the thin things below would sink into each other.
constexpr std::size_t cHighStack = 6, cStackRounds = 3;

/// So many quartets of a large island are worth the way to another thread.
constexpr std::size_t cChunk = 8;

/// Of one touch.
constexpr std::size_t cMostContacts = MANIFOLD_CACHE_SIZE;

/// Touches with what has no mass to move have the last colours. Those that would need more have one each.
constexpr std::uint32_t cFirstGround = 48, cMostShared = 64;

/// Bodies of several shapes have several manifolds, which their first points tell apart.
std::array<std::uint32_t, 3> GetFirstPoint( const Touch& touch )
{
    return std::bit_cast<std::array<std::uint32_t, 3>>(
        FromBullet( touch.manifold->getContactPoint( 0 ).m_localPointA ) );
}

void SortFew( std::span<Touch> touches )
{
    std::ranges::sort( touches, []( const Touch& a, const Touch& b )
        { return a.order != b.order ? a.order < b.order : GetFirstPoint( a ) < GetFirstPoint( b ); } );
}

/// `room` is for as many.
void Sort( std::span<Touch> touches, Touch* room )
{
    if ( touches.size() <= cManyTouches )
        return SortFew( touches );
    // Their orders are spread evenly, so that few begin with the same bits.
    constexpr int cBits = 12;
    std::array<std::uint32_t, 1 << cBits> ends{};
    const auto getEnd = [&]( const Touch& touch ) -> std::uint32_t&
    { return ends[touch.order >> ( 64 - cBits )]; };
    for ( const Touch& touch : touches )
        ++getEnd( touch );
    std::exclusive_scan( ends.begin(), ends.end(), ends.begin(), 0u );
    for ( const Touch& touch : touches )
        room[getEnd( touch )++] = touch;
    std::copy_n( room, touches.size(), touches.begin() );
    for ( auto first = touches.begin(); const std::uint32_t end : ends )
        SortFew( { std::exchange( first, touches.begin() + end ), touches.begin() + end } );
}

/// Makes a list long enough, and leaves its room as it is when less is needed.
void Reserve( auto& list, std::size_t size )
{
    if ( list.size() < size )
        list.resize( size + size / 2 );
}

} // namespace

void Solver::Run( std::span<Touch> touches, std::span<const Islands::Range> islands,
    std::span<Motion> motions, const btContactSolverInfo& info )
{
    if ( islands.empty() )
        return;
    m_touches = touches;
    m_motions = motions.data();
    m_info = &info;
    Reserve( m_colours, touches.size() );
    Reserve( m_sorted, touches.size() );
    Reserve( m_quartets, touches.size() );
    Reserve( m_used, motions.size() );
    if ( const std::size_t count = cMostContacts * touches.size(); count > m_room )
    {
        m_room = count + count / 2;
        m_contacts = std::make_unique_for_overwrite<std::byte[]>( m_room * sizeof( Contacts ) );
    }

    std::vector<std::span<const Islands::Range>> lots;
    std::vector<const Islands::Range*> large;
    std::uint32_t lotTouches = cLotTouches;
    for ( const Islands::Range& island : islands )
    {
        const std::uint32_t count = island.end - island.first;
        const bool isAlone = count > cManyTouches || IsHighStack( island );
        if ( count > cManyTouches )
            large.push_back( &island );
        else if ( lotTouches < cLotTouches && !isAlone )
            lots.back() = { lots.back().data(), lots.back().size() + 1 };
        else
        {
            lots.emplace_back( &island, 1 );
            lotTouches = 0;
        }
        lotTouches = isAlone ? cLotTouches : lotTouches + count;
    }
    m_runner( lots.size(), [&]( std::size_t lot ) { SolveLot( lots[lot] ); } );
    for ( const Islands::Range* island : large )
        SolveLarge( *island );
}

bool Solver::IsHighStack( const Islands::Range& island ) const
{
    const std::span touches = m_touches.subspan( island.first, island.end - island.first );
    if ( touches.size() < cHighStack || touches.size() > cLotTouches )
        return false;
    const auto count = std::size_t(
        std::ranges::count_if( touches, []( const Touch& touch ) { return touch.a == 0 || touch.b == 0; } ) );
    return count > 0 && count * cHighStack <= touches.size();
}

void Solver::SolveLot( std::span<const Islands::Range> islands )
{
    std::size_t rounds = std::size_t( m_info->m_numIterations );
    if ( IsHighStack( islands.front() ) )
        rounds = std::max( rounds, cStackRounds * ( islands.front().end - islands.front().first ) );
    const std::vector<Colour> colours = Arrange( islands );
    const std::span quartets(
        &m_quartets[colours.front().first], colours.back().end - colours.front().first );
    for ( Quartet& quartet : quartets )
        quartet.Begin( m_motions, *m_info );
    for ( std::size_t round = 0; round < rounds; ++round )
    {
        for ( Quartet& quartet : quartets )
            quartet.SolveFriction( m_motions, round );
        for ( Quartet& quartet : quartets )
            quartet.SolveNormals( m_motions, round );
    }
    for ( const Quartet& quartet : quartets )
        quartet.End();
}

void Solver::SolveLarge( const Islands::Range& island )
{
    const std::vector<Colour> colours = Arrange( { &island, 1 } );
    std::vector<std::size_t> sizes;
    for ( int round = 0; round <= m_info->m_numIterations; ++round )
        for ( const Colour& colour : colours )
            sizes.push_back( colour.end - colour.first );
    sizes.push_back( colours.back().end - colours.front().first );

    Relay( sizes, cChunk,
        [&]( std::size_t step, std::size_t first, std::size_t end )
        {
            const std::size_t round = step / colours.size();
            Quartet* const quartets = &m_quartets[colours[step % colours.size()].first];
            for ( Quartet& quartet : std::span( quartets + first, quartets + end ) )
                if ( step + 1 == sizes.size() )
                    quartet.End();
                else if ( round == 0 )
                    quartet.Begin( m_motions, *m_info );
                else
                    quartet.SolveBoth( m_motions, round - 1 );
        } )
        .Run( m_runner );
}

std::vector<Solver::Colour> Solver::Arrange( std::span<const Islands::Range> islands )
{
    const std::uint32_t first = islands.front().first, end = islands.back().end;
    std::vector<std::uint32_t> sizes( cMostShared );
    for ( const Islands::Range& island : islands )
    {
        const std::span touches = m_touches.subspan( island.first, island.end - island.first );
        Sort( touches, &m_sorted[island.first] );
        Paint( touches, &m_colours[island.first], sizes );
    }

    std::vector<std::uint32_t> places( sizes.size() );
    std::exclusive_scan( sizes.begin(), sizes.end(), places.begin(), first );
    for ( std::uint32_t i = first; i < end; ++i )
        m_sorted[places[m_colours[i]]++] = m_touches[i];

    std::vector<Colour> colours;
    auto* contacts = reinterpret_cast<Contacts*>( m_contacts.get() ) + cMostContacts * first;
    std::uint32_t touch = first, quartet = first;
    for ( const std::uint32_t size : sizes )
    {
        if ( size == 0 )
            continue;
        Colour& colour = colours.emplace_back( quartet, quartet );
        for ( const std::uint32_t last = touch + size; touch < last; ++colour.end )
        {
            const std::uint32_t count = std::min( last - touch, 4u );
            m_quartets[colour.end] = Quartet( { &m_sorted[touch], count }, contacts );
            contacts += m_quartets[colour.end].GetContactCount();
            touch += count;
        }
        quartet = colour.end;
    }
    return colours;
}

void Solver::Paint(
    std::span<const Touch> touches, std::uint32_t* colours, std::vector<std::uint32_t>& sizes )
{
    std::uint64_t none = 0;
    const auto getUsed = [&]( std::uint32_t motion ) -> std::uint64_t&
    { return motion != 0 ? m_used[motion] : none = 0; };
    for ( const Touch& touch : touches )
        getUsed( touch.a ) = getUsed( touch.b ) = 0;
    for ( const Touch& touch : touches )
    {
        std::uint64_t &a = getUsed( touch.a ), &b = getUsed( touch.b );
        // Their own colours come last.
        const std::uint32_t first = touch.a == 0 || touch.b == 0 ? cFirstGround : 0,
                            end = first == 0 ? cFirstGround : cMostShared;
        std::uint32_t colour = first + std::uint32_t( std::countr_one( ( a | b ) >> first ) );
        if ( colour < end )
        {
            a |= 1ull << colour;
            b |= 1ull << colour;
        }
        else
        {
            colour = std::uint32_t( sizes.size() );
            sizes.push_back( 0 );
        }
        *colours++ = colour;
        ++sizes[colour];
    }
}

} // namespace physx::detail
