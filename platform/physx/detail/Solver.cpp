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

/// Small islands are solved together until they have so many pairs: alone, each contact waits for the one before.
constexpr std::size_t cLotPairs = 256;

/// An island of more is shared out.
constexpr std::size_t cManyPairs = 1024;

/// So many pairs or bodies of a large island are worth the way to another thread.
constexpr std::size_t cChunk = 32;

/// Bodies of several shapes have several manifolds, which their first points tell apart.
std::array<std::uint32_t, 3> GetFirstPoint( const btPersistentManifold& manifold )
{
    return std::bit_cast<std::array<std::uint32_t, 3>>(
        FromBullet( manifold.getContactPoint( 0 ).m_localPointA ) );
}

/// Those with what has no mass to move come last: they have the last word, so that nothing is pressed into the ground.
std::uint64_t GetOrder( const btPersistentManifold& manifold )
{
    const btCollisionObject &a = *manifold.getBody0(), &b = *manifold.getBody1();
    const std::uint64_t isLast = a.isStaticOrKinematicObject() || b.isStaticOrKinematicObject();
    std::uint64_t mixed = Body::Of( &a ).name * 0x9E3779B97F4A7C15 +
                          Body::Of( &b ).name * 0xC2B2AE3D27D4EB4F +
                          std::uint64_t( manifold.getContactPoint( 0 ).m_lifeTime ) * 0x165667B19E3779F9;
    mixed = ( mixed ^ mixed >> 32 ) * 0xD6E8FEB86659FD93;
    return isLast << 63 | mixed >> 1;
}

} // namespace

std::uint32_t Solver::FindMotion( const btCollisionObject& object )
{
    auto& body = const_cast<Body&>( Body::Of( &object ) );
    const auto known = std::uint32_t( body.getCompanionId() );
    if ( known < m_bodies.size() && m_bodies[known] == &body )
        return known;
    body.setCompanionId( int( m_bodies.size() ) );
    m_bodies.push_back( &body );
    return std::uint32_t( body.getCompanionId() );
}

btScalar Solver::solveGroup( btCollisionObject** bodies, int bodyCount, btPersistentManifold** manifolds,
    int manifoldCount, btTypedConstraint**, int, const btContactSolverInfo&, btIDebugDraw*, btDispatcher* )
{
    Island& island = m_islands.emplace_back();
    island.firstBody = std::uint32_t( m_bodies.size() );
    for ( const btCollisionObject* body : std::span( bodies, bodyCount ) )
        FindMotion( *body );
    island.endBody = std::uint32_t( m_bodies.size() );
    island.firstPair = std::uint32_t( m_pairs.size() );
    // An empty manifold may lead to another island.
    for ( btPersistentManifold* manifold : std::span( manifolds, manifoldCount ) )
        if ( manifold->getNumContacts() > 0 )
        {
            m_pairs.push_back(
                { manifold, FindMotion( *manifold->getBody0() ), FindMotion( *manifold->getBody1() ),
                    m_contactCount, std::uint32_t( manifold->getNumContacts() ), GetOrder( *manifold ) } );
            m_contactCount += std::uint32_t( manifold->getNumContacts() );
        }
    island.endPair = std::uint32_t( m_pairs.size() );
    return 0;
}

void Solver::allSolved( const btContactSolverInfo& info, btIDebugDraw* )
{
    m_motions.resize( std::max( m_motions.size(), m_bodies.size() ) );
    m_contacts.resize( std::max<std::size_t>( m_contacts.size(), m_contactCount ) );
    for ( std::size_t body = 0; body < m_bodies.size(); ++body )
        if ( m_bodies[body]->isStaticOrKinematicObject() )
            m_motions[body] = Motion( *m_bodies[body], info.m_timeStep );

    std::vector<std::span<const Island>> lots;
    std::vector<const Island*> large;
    std::size_t lotPairs = cLotPairs;
    for ( const Island& island : m_islands )
    {
        const std::size_t pairCount = island.endPair - island.firstPair;
        if ( pairCount > cManyPairs )
            large.push_back( &island );
        else if ( lotPairs < cLotPairs )
            lots.back() = { lots.back().data(), lots.back().size() + 1 };
        else
        {
            lots.emplace_back( &island, 1 );
            lotPairs = 0;
        }
        lotPairs = pairCount > cManyPairs ? cLotPairs : lotPairs + pairCount + 1;
    }
    m_runner( lots.size(), [&]( std::size_t lot ) { SolveLot( lots[lot], info ); } );
    for ( const Island* island : large )
        SolveLarge( *island, info );
    m_islands.clear();
    m_bodies.clear();
    m_pairs.clear();
    m_contactCount = 0;
}

void Solver::Change( const Pair& pair, PxVisitor<Motion&, Motion&> change )
{
    Motion a = m_motions[pair.a], b = m_motions[pair.b];
    change( a, b );
    if ( a.inverseMass > 0 )
        m_motions[pair.a] = a;
    if ( b.inverseMass > 0 )
        m_motions[pair.b] = b;
}

void Solver::Begin( const Pair& pair, const btContactSolverInfo& info )
{
    Change( pair,
        [&]( Motion& a, Motion& b )
        {
            for ( int i = 0; i < int( pair.contactCount ); ++i )
                m_contacts[pair.firstContact + i] = Contact(
                    pair.manifold->getContactPoint( i ), *m_bodies[pair.a], *m_bodies[pair.b], a, b, info );
        } );
}

void Solver::Solve( const Pair& pair, std::size_t round, void ( Contact::*solve )( Motion&, Motion& ) )
{
    Change( pair,
        [&]( Motion& a, Motion& b )
        {
            // Each round begins at another corner, and goes round the other way or not.
            const std::size_t count = pair.contactCount,
                              mixed = ( pair.order + round ) * 0x9E3779B97F4A7C15 >> 32,
                              way = mixed & 1 ? 1 : count - 1;
            for ( std::size_t i = 0, contact = mixed >> 1; i < count; ++i, contact += way )
                ( m_contacts[pair.firstContact + contact % count].*solve )( a, b );
        } );
}

void Solver::End( const Pair& pair )
{
    for ( int i = 0; i < int( pair.contactCount ); ++i )
        m_contacts[pair.firstContact + i].Store( pair.manifold->getContactPoint( i ) );
}

void Solver::Sort( std::span<Pair> pairs )
{
    if ( pairs.empty() )
        return;
    std::uint32_t contact = pairs.front().firstContact;
    std::ranges::sort( pairs,
        []( const Pair& a, const Pair& b )
        {
            return a.order != b.order ? a.order < b.order
                                      : GetFirstPoint( *a.manifold ) < GetFirstPoint( *b.manifold );
        } );
    for ( Pair& pair : pairs )
        pair.firstContact = std::exchange( contact, contact + pair.contactCount );
}

void Solver::SolveLot( std::span<const Island> islands, const btContactSolverInfo& info )
{
    for ( const Island& island : islands )
    {
        for ( std::uint32_t body = island.firstBody; body < island.endBody; ++body )
            m_motions[body] = Motion( *m_bodies[body], info.m_timeStep );
        const std::span pairs( m_pairs.begin() + island.firstPair, m_pairs.begin() + island.endPair );
        Sort( pairs );
        for ( const Pair& pair : pairs )
            Begin( pair, info );
    }
    const std::span pairs(
        m_pairs.begin() + islands.front().firstPair, m_pairs.begin() + islands.back().endPair );
    for ( int iteration = 0; iteration < info.m_numIterations; ++iteration )
        for ( const auto solve : { &Contact::SolveFriction, &Contact::SolveNormal } )
            for ( const Pair& pair : pairs )
                Solve( pair, iteration, solve );
    for ( const Pair& pair : pairs )
        End( pair );
    for ( const Island& island : islands )
        for ( std::uint32_t body = island.firstBody; body < island.endBody; ++body )
            m_motions[body].Store( *m_bodies[body], info );
}

std::vector<std::size_t> Solver::SortByColour( const Island& island )
{
    const std::span pairs( m_pairs.begin() + island.firstPair, m_pairs.begin() + island.endPair );
    Sort( pairs );
    constexpr int cMostShared = 64; // more colours than that hold one pair each
    std::vector<std::uint64_t> used( island.endBody - island.firstBody );
    std::vector<std::uint32_t> colours;
    std::uint64_t early = 0; // colours of pairs that may not come last
    std::vector<std::size_t> sizes( cMostShared );
    for ( const Pair& pair : pairs )
    {
        std::uint64_t none = 0;
        const auto find = [&]( std::uint32_t body ) -> std::uint64_t&
        { return body >= island.firstBody && body < island.endBody ? used[body - island.firstBody] : none; };
        std::uint64_t &a = find( pair.a ), &b = find( pair.b );
        const bool isLast = pair.order >> 63;
        std::uint32_t colour = std::uint32_t( std::countr_one( a | b | ( isLast ? early : 0 ) ) );
        if ( colour < cMostShared )
        {
            early |= isLast ? 0 : 1ull << colour;
            a |= 1ull << colour;
            b |= 1ull << colour;
        }
        else
        {
            colour = std::uint32_t( sizes.size() );
            sizes.push_back( 0 );
        }
        colours.push_back( colour );
        ++sizes[colour];
    }

    std::vector<std::size_t> places( sizes.size() );
    std::exclusive_scan( sizes.begin(), sizes.end(), places.begin(), std::size_t() );
    std::vector<Pair> sorted( pairs.size() );
    for ( std::size_t i = 0; i < pairs.size(); ++i )
        sorted[places[colours[i]]++] = pairs[i];
    std::uint32_t contact = std::ranges::min( pairs, {}, &Pair::firstContact ).firstContact;
    for ( Pair& pair : sorted )
    {
        pair.firstContact = contact;
        contact += pair.contactCount;
    }
    std::ranges::copy( sorted, pairs.begin() );
    std::erase( sizes, 0u );
    return sizes;
}

void Solver::SolveLarge( const Island& island, const btContactSolverInfo& info )
{
    const std::vector<std::size_t> colours = SortByColour( island );
    const std::size_t bodyCount = island.endBody - island.firstBody,
                      pairCount = island.endPair - island.firstPair;
    std::vector<std::size_t> sizes{ bodyCount }, firstPairs{ 0 };
    for ( int round = 0; round <= info.m_numIterations; ++round )
        for ( std::size_t first = island.firstPair; const std::size_t size : colours )
        {
            sizes.push_back( size );
            firstPairs.push_back( std::exchange( first, first + size ) );
        }
    sizes.insert( sizes.end(), { pairCount, bodyCount } );

    Relay( sizes, cChunk,
        [&]( std::size_t step, std::size_t first, std::size_t end )
        {
            const std::size_t lastStep = sizes.size() - 1;
            for ( std::size_t i = first; i < end; ++i )
                if ( const std::size_t body = island.firstBody + i; step == 0 )
                    m_motions[body] = Motion( *m_bodies[body], info.m_timeStep );
                else if ( step == lastStep )
                    m_motions[body].Store( *m_bodies[body], info );
                else if ( step == lastStep - 1 )
                    End( m_pairs[island.firstPair + i] );
                else if ( step <= colours.size() )
                    Begin( m_pairs[firstPairs[step] + i], info );
                else
                    for ( const auto solve : { &Contact::SolveFriction, &Contact::SolveNormal } )
                        Solve( m_pairs[firstPairs[step] + i], step / colours.size(), solve );
        } )
        .Run( m_runner );
}

} // namespace physx::detail
