#pragma once

#include "Pieces.h"
#include "ShapeTree.h"

namespace physx::detail
{

/// Finds the shapes of a scene, each by a leaf of its own. Searches change nothing, so that any number of threads
/// may search at once, which those of Bullet's world do not allow.
class QueryTree
{
public:
    using Filter = const PxQueryFilter&;

    /// Adds a shape, or moves it, to where its actor's pose puts it.
    void Place( PxShape& shape, const PxTransform& actorPose );
    void Remove( PxShape& shape );

    /// Moves a shape beside others that are moved so. False if it has left its leaf, and has to be placed after that.
    bool Glide( PxShape& shape, const PxTransform& actorPose );

    /// Sorts the trees anew where much has come since they last were.
    void Tidy();

    // These add to hits that are empty.
    void Raycast( Ray ray, PxHitBuffer& hits, PxHitFlags flags, Filter filter ) const;
    void Sweep( const Placed& mover, const PxVec3& direction, float distance, PxHitBuffer& hits,
        PxHitFlags flags, Filter filter ) const;
    void Overlap( const Placed& volume, PxHitBuffer& hits, Filter filter ) const;

    /// Visits the shapes whose boxes meet a box.
    void VisitShapes( const PxBounds3& bounds, PxVisitor<const PxShape&> visit ) const;

    /// Visits the triangle meshes and height fields whose boxes meet a box.
    void VisitSurfaces( const PxBounds3& bounds, PxVisitor<const PxShape&> visit ) const;

private:
    ShapeTree& GetTree( const PxShape& shape );

    template<class Visit>
    void Search( const BoxFinder& finder, const float& length, const Visit& visit ) const;

    ShapeTree m_static;
    ShapeTree m_moving;
    // These would swell every box above them.
    ShapeTree m_surfaces;
    std::vector<const PxShape*> m_planes;
};

} // namespace physx::detail
