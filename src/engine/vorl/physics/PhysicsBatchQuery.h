#pragma once

#include <span>

#include <platform/physx/PxQuery.h>
#include <vorl/entity/Entity.h>
#include <vorl/math/Transform.h>

namespace Vorl
{

struct PhysicsShape;

enum class PhysicsQueryKind : std::int32_t
{
    Raycast,
    Sweep,
    Overlap
};

/// Overlaps tell only the actor and the scene. Each shape that is met gives a hit of its own.
struct PhysicsQueryHit
{
    physx::PxRigidActor* actor = nullptr;
    void* sceneUserData = nullptr; ///< the World
    Math::Vector3 position;
    Math::Vector3 normal;
    float distance = 0; ///< negative for a sweep that starts inside: the depth, with the way out as normal

    Entity GetEntity() const;
};

struct PhysicsQueryResult
{
    const PhysicsQueryHit* hits = nullptr; ///< nearest first; null without any
    std::uint32_t count = 0;
    void* userData = nullptr;
    bool hasDroppedHits = false; ///< there were more than it asked for, or than the batch had room for

    std::span<const PhysicsQueryHit> GetHits() const { return { hits, count }; }
};

/// Collects questions of one kind about a scene and answers them all at once, without allocating.
///
///     PhysicsBatchQuery* rays = scene.CreateBatchQuery( 900, 900, PhysicsQueryKind::Raycast );
///     rays->Raycast( muzzle, forward, 100, 1, MakeQueryFilter( groups, shooter ), &shot );
///     rays->Execute();
///     for ( const PhysicsQueryResult& result : std::span( rays->GetResults(), rays->GetNbResults() ) ) ...
///
/// One thread at a time uses a batch; any number of batches may run at once. A system that looks at the actors of
/// its hits says that it reads PhysicsComponent: then no step runs and no body goes meanwhile.
///
/// Directions are of unit length. With `maxHits` 1 a ray or sweep finds the nearest hit, with more one fewer than
/// that; an overlap finds as many. A query of another kind than the batch's, without geometry or with wrong
/// arguments is reported and has an empty result; one beyond the capacity is reported and dropped.
class PhysicsBatchQuery
{
public:
    using Filter = const physx::PxFilterData&; ///< see QueryFilter.h

    virtual ~PhysicsBatchQuery() = default;

    virtual void Raycast( const Math::Vector3& origin, const Math::Vector3& direction, float maxDist,
        std::uint32_t maxHits, Filter filter, void* userData ) = 0;

    /// The shape's own position and orientation play no part in these two.
    virtual void Sweep( const PhysicsShape& shape, const Math::Vector3& position,
        const Math::Quaternion& orientation, const Math::Vector3& direction, float maxDist,
        std::uint32_t maxHits, Filter filter, void* userData ) = 0;
    virtual void Overlap( const PhysicsShape& shape, const Math::Vector3& position,
        const Math::Quaternion& orientation, std::uint32_t maxHits, Filter filter, void* userData ) = 0;

    /// Boxes and spheres start at their own pose under the transform, scale included; others at the transform.
    virtual void SweepTransformed( const PhysicsShape& shape, const Math::Transform& transform,
        const Math::Vector3& direction, float maxDist, std::uint32_t maxHits, Filter filter,
        void* userData ) = 0;

    /// Every kind of shape stands at its own pose under the transform, scale included.
    virtual void OverlapTransformed( const PhysicsShape& shape, const Math::Transform& transform,
        std::uint32_t maxHits, Filter filter, void* userData ) = 0;

    /// Answers what was asked since the last time. The results, in the order of asking, hold until the next time.
    virtual void Execute() = 0;
    virtual const PhysicsQueryResult* GetResults() const = 0;
    virtual std::uint32_t GetNbResults() const = 0;

    /// Whether the last Execute left out any hit or query for lack of room.
    virtual bool HasDroppedHits() const = 0;
};

} // namespace Vorl
