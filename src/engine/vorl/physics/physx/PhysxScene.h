#pragma once

#include <mutex>

#include <platform/physx/PxScene.h>
#include <vorl/base/Map.h>
#include <vorl/physics/physx/PhysxBatchQuery.h>

namespace Vorl
{

/// The scene of a world's bodies, and the batches of queries on it. It lives as long as its PhysicsSystem, so that
/// other systems can give their queries back in their Deinit.
///
///     PhysxScene& scene = world.FindSystem<PhysicsSystem>()->GetScene();
///     PhysicsBatchQuery* rays = scene.CreateBatchQuery( 900, 900, PhysicsQueryKind::Raycast );
///     ...
///     scene.ReleaseBatchQuery( rays );
class PhysxScene
{
public:
    PhysxScene();

    /// Takes the queries along that nobody has given back.
    ~PhysxScene();

    /// Both from any thread. `maxHits` is the room for the hits of all queries together.
    PhysxBatchQuery* CreateBatchQuery(
        std::uint32_t maxQueries, std::uint32_t maxHits, PhysicsQueryKind kind );
    void ReleaseBatchQuery( PhysicsBatchQuery* query );

    physx::PxScene& GetPxScene() { return m_scene; }

private:
    physx::PxScene m_scene;
    std::mutex m_queryMutex;
    FlatSet<PhysicsBatchQuery*> m_queries;
};

} // namespace Vorl
