#pragma once

#include "../PxScene.h"
#include "Body.h"
#include "QueryTree.h"

namespace physx::detail
{

struct World;

/// Steps the bodies of a scene and tells their actors where they are.
class Simulation
{
public:
    Simulation( const PxSceneDesc& desc, const QueryTree& tree );
    ~Simulation();

    void Add( Body& body );
    void Remove( std::unique_ptr<Body> body );
    void Teleport( Body& body, const PxTransform& pose );

    /// The next steps bring a kinematic body to where its actor is.
    void Steer( Body& body );

    void SetGravity( const PxVec3& gravity );
    void Run( float stepSeconds, int steps, float stepsAhead );

    std::vector<char> TakeSnapshot();
    bool Restore( std::span<const char> snapshot );

private:
    class Obstacles;

    void WakeAround( const Body& body );

    /// Takes the removed bodies out, all in one pass: Bullet would search all pairs for each.
    void Bury();

    /// Takes those along that are awake after a step, and tells their actors.
    void MoveAwake();

    /// Halts a body that leaves the range of numbers.
    static void KeepInRange( Body& body );

    /// Takes a fast body back to where it entered what it would have passed in one step. Changes no other.
    void StopAtObstacles( Body& body ) const;

    /// Takes along a body whose centre something that is moved by hand has gone over. Changes no other.
    void GiveWay( Body& body ) const;

    /// Takes back a body whose centre has been pressed through the ground or a wall. Changes no other.
    void KeepInside( Body& body ) const;

    /// Pushes it out of the meshes and height fields that its corners have gone through.
    void LiftCorners( const Body& body, const BodyShape& solid, PxTransform& pose ) const;

    const QueryTree& m_tree;
    std::unique_ptr<World> m_world;
    std::vector<Body*> m_steered;
    std::vector<std::unique_ptr<Body>> m_removed;
};

} // namespace physx::detail
