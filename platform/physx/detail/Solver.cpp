#include "Solver.h"

#include "Body.h"

#include <algorithm>
#include <array>
#include <bit>
#include <tuple>

#include <BulletCollision/NarrowPhaseCollision/btPersistentManifold.h>

namespace physx::detail
{

namespace
{

/// A small island alone is slow to solve: each contact waits for the one before.
constexpr std::size_t cBatchManifolds = 64;

/// Bodies of several shapes have several manifolds, which their first points tell apart.
auto GetRank( const btPersistentManifold* manifold )
{
    const btVector3& point = manifold->getContactPoint( 0 ).m_localPointA;
    return std::tuple( Body::Of( manifold->getBody0() ).name, Body::Of( manifold->getBody1() ).name,
        std::bit_cast<std::array<std::uint32_t, 3>>( FromBullet( point ) ) );
}

template<class T>
void Append( std::vector<T>& to, const std::vector<T>& from, std::uint32_t first, std::uint32_t count )
{
    to.insert( to.end(), from.begin() + first, from.begin() + first + count );
}

} // namespace

btScalar Solver::solveGroup( btCollisionObject** bodies, int bodyCount, btPersistentManifold** manifolds,
    int manifoldCount, btTypedConstraint**, int, const btContactSolverInfo&, btIDebugDraw*, btDispatcher* )
{
    const auto firstBody = std::uint32_t( m_bodies.size() ),
               firstManifold = std::uint32_t( m_manifolds.size() );
    std::uint64_t name = ~0ull;
    for ( btCollisionObject* body : std::span( bodies, bodyCount ) )
        name = std::min( name, Body::Of( m_bodies.emplace_back( body ) ).name );
    // An empty manifold may lead to another island.
    std::copy_if( manifolds, manifolds + manifoldCount, std::back_inserter( m_manifolds ),
        []( const btPersistentManifold* manifold ) { return manifold->getNumContacts() > 0; } );
    const std::span touching = std::span( m_manifolds ).subspan( firstManifold );
    std::ranges::sort( touching, {}, GetRank );
    m_islands.push_back(
        { name, firstBody, std::uint32_t( bodyCount ), firstManifold, std::uint32_t( touching.size() ) } );
    return 0;
}

void Solver::allSolved( const btContactSolverInfo& info, btIDebugDraw* drawer )
{
    std::ranges::sort( m_islands, {}, &Island::name );
    setRandSeed( seed );
    for ( const Island& island : m_islands )
    {
        Append( m_batchBodies, m_bodies, island.firstBody, island.bodyCount );
        Append( m_batchManifolds, m_manifolds, island.firstManifold, island.manifoldCount );
        if ( m_batchManifolds.size() < cBatchManifolds && &island != &m_islands.back() )
            continue;
        btSequentialImpulseConstraintSolver::solveGroup( m_batchBodies.data(), int( m_batchBodies.size() ),
            m_batchManifolds.data(), int( m_batchManifolds.size() ), nullptr, 0, info, drawer, nullptr );
        m_batchBodies.clear();
        m_batchManifolds.clear();
    }
    m_islands.clear();
    m_bodies.clear();
    m_manifolds.clear();
}

} // namespace physx::detail
