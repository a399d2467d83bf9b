#pragma once

#include <gmock/gmock.h>
#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>

#include <vorl/physics/PhysicsComponent.h>
#include <vorl/physics/PhysicsSystem.h>
#include <vorl/physics/QueryFilter.h>
#include <vorl/vfs/Vfs.h>
#include <vorl/vfs/VfsScope.h>
#include <vorl/world/World.h>

namespace Vorl
{

MATCHER_P4( IsAt, x, y, z, tolerance, "" )
{
    *result_listener << arg.x << ' ' << arg.y << ' ' << arg.z;
    return std::hypot( arg.x - x, arg.y - y, arg.z - z ) <= tolerance;
}

inline constexpr Math::Vector3 cDown{ 0, -1, 0 };

/// A quarter turn that takes +x upwards.
inline constexpr Math::Quaternion cUpright{ 0.70710678f, 0, 0, 0.70710678f };

SharedPtr<PhysicsBoxShape> MakeBox( const Math::Vector3& size, const Math::Vector3& position = {} );

/// A world with the systems of physics.
struct PhysicsWorld : World
{
    PhysicsWorld();

    void Run( float seconds, float frame = 1 / 60.f );
    Entity Spawn( const Math::Transform& place, const Vector<PhysicsObjectDesc>& objects );
    Entity SpawnCrate( const Math::Vector3& position );

    /// With its top at height 0.
    Entity SpawnGround();

    Math::Transform& GetLocal( Entity ent );
    physx::PxRigidActor& GetActor( Entity ent, int index = 0 );

    PhysxScene& GetScene() { return FindSystem<PhysicsSystem>()->GetScene(); }

    /// The nearest hit; without an actor if there is none.
    PhysicsQueryHit Cast( const Math::Vector3& origin, const Math::Vector3& direction,
        const physx::PxFilterData& filter = MakeQueryFilter( ~0u ) );

    Vector<Entity> sleepers; ///< as the events on the system bus have told

private:
    WorldEventNode m_listener;
};

/// A data folder with the groups "debris", which meets only the world and itself, "ghost" and "unit", and the materials
/// "ice" and "rubber". The resources are the process's own: each test needs names of its own.
struct PhysicsTest : testing::Test
{
    PhysicsTest();
    ~PhysicsTest() override;

    /// Writes a resource and waits until it is known.
    void Write( const std::string& file, const std::string& bytes );
    void WriteBlueprint( const std::string& name, const std::string& components );

    TemporaryFolder data;
    ReportRecorder reports;
    Vfs vfs;
    VfsScope scope{ vfs };
};

} // namespace Vorl
