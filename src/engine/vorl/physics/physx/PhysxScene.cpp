#include <vorl/physics/physx/PhysxScene.h>

#include <vorl/physics/PhysicsVariables.h>
#include <vorl/world/RunInParallel.h>

namespace Vorl
{

PhysxScene::PhysxScene()
    : m_scene( { .bounceThresholdVelocity = GetPhysicsSettings().bounceThreshold,
          .runInParallel = []( std::size_t count, const std::function<void( std::size_t )>& function )
          { RunInParallel( count, function ); } } )
{
}

PhysxScene::~PhysxScene()
{
    for ( PhysicsBatchQuery* query : m_queries )
        delete query;
}

PhysxBatchQuery* PhysxScene::CreateBatchQuery(
    std::uint32_t maxQueries, std::uint32_t maxHits, PhysicsQueryKind kind )
{
    auto query = std::make_unique<PhysxBatchQuery>( m_scene, maxQueries, maxHits, kind );
    const std::lock_guard lock( m_queryMutex );
    m_queries.insert( query.get() );
    return query.release();
}

void PhysxScene::ReleaseBatchQuery( PhysicsBatchQuery* query )
{
    const std::unique_ptr<PhysicsBatchQuery> ending( query );
    const std::lock_guard lock( m_queryMutex );
    m_queries.erase( query );
}

} // namespace Vorl
