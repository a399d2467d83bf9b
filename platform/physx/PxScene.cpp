#include "PxScene.h"

#include "detail/Simulation.h"

namespace physx
{

using namespace detail;

PxScene::PxScene( const PxSceneDesc& desc )
    : userData( desc.userData )
    , m_tree( std::make_unique<QueryTree>() )
    , m_simulation( std::make_unique<Simulation>( desc, *m_tree ) )
{
}

PxScene::~PxScene()
{
    for ( const auto& actor : m_actors )
        m_simulation->Remove( std::move( actor->m_body ) );
}

PxRigidActor* PxScene::createActor( const PxActorDesc& desc )
{
    if ( !desc.isValid() )
        return nullptr;
    std::unique_ptr<PxRigidActor> made( new PxRigidActor( *this, desc ) );
    // Sizes and densities that are numbers may still multiply to none.
    const Body& body = *made->m_body;
    if ( desc.kind == PxActorKind::eDYNAMIC &&
         !( std::isnormal( body.getInvMass() ) && FromBullet( body.getInvInertiaDiagLocal() ).isFinite() ) )
        return nullptr;

    const PxSceneWriteLock lock( *this );
    made->m_index = m_actors.size();
    PxRigidActor& actor = *m_actors.emplace_back( std::move( made ) );
    actor.place( desc.pose );
    m_simulation->Add( *actor.m_body );
    return &actor;
}

void PxScene::destroyActor( PxRigidActor& actor )
{
    const PxSceneWriteLock lock( *this );
    for ( PxShape& shape : actor.m_shapes )
        m_tree->Remove( shape );
    m_simulation->Remove( std::move( actor.m_body ) );
    m_actors.back()->m_index = actor.m_index;
    std::swap( m_actors[actor.m_index], m_actors.back() );
    m_actors.pop_back();
}

void PxScene::setGravity( const PxVec3& gravity )
{
    const PxSceneWriteLock lock( *this );
    m_simulation->SetGravity( gravity );
}

void PxScene::simulate( float stepSeconds, int steps, float stepsAhead )
{
    const PxSceneWriteLock lock( *this );
    m_tree->Tidy();
    if ( stepSeconds > 0 && steps > 0 )
        m_simulation->Run( stepSeconds, steps, stepsAhead );
}

std::vector<char> PxScene::takeSnapshot()
{
    const PxSceneWriteLock lock( *this );
    return m_simulation->TakeSnapshot();
}

bool PxScene::restoreSnapshot( std::span<const char> snapshot )
{
    const PxSceneWriteLock lock( *this );
    return m_simulation->Restore( snapshot );
}

void PxScene::raycast( const PxVec3& origin, const PxVec3& direction, float distance, PxHitBuffer& hits,
    PxHitFlags flags, const PxQueryFilter& filter ) const
{
    hits = { hits.room };
    if ( origin.isFinite() && direction.isFinite() && !direction.isZero() && distance >= 0 )
        m_tree->Raycast( { origin, direction, std::min( distance, PxMaxExtent ) }, hits, flags, filter );
}

void PxScene::sweep( const PxGeometryHolder& geometry, const PxTransform& pose, const PxVec3& direction,
    float distance, PxHitBuffer& hits, PxHitFlags flags, const PxQueryFilter& filter, float inflation ) const
{
    hits = { hits.room };
    if ( geometry.isValid() && pose.isValid() && direction.isFinite() && distance >= 0 )
        m_tree->Sweep( { geometry, pose, inflation }, direction, std::min( distance, PxMaxExtent ), hits,
            flags, filter );
}

void PxScene::overlap( const PxGeometryHolder& geometry, const PxTransform& pose, PxHitBuffer& hits,
    const PxQueryFilter& filter ) const
{
    hits = { hits.room };
    if ( geometry.isValid() && pose.isValid() )
        m_tree->Overlap( { geometry, pose }, hits, filter );
}

void PxScene::lockRead() const
{
    const std::lock_guard turn( m_turn );
    m_lock.lock_shared();
}

void PxScene::lockWrite() const
{
    const std::lock_guard turn( m_turn );
    m_lock.lock();
}

} // namespace physx
