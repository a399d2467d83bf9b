#include "PhysicsTest.h"

#include <fstream>

#include <support/WholeFiles.h>
#include <vorl/blueprint/EntityBlueprint.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/component/MotionEvents.h>
#include <vorl/physics/CharacterControllerSystem.h>
#include <vorl/physics/physx/PhysxMesh.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/TransformsSynchronizeSystem.h>

namespace Vorl
{

SharedPtr<PhysicsBoxShape> MakeBox( const Math::Vector3& size, const Math::Vector3& position )
{
    auto box = MakeShared<PhysicsBoxShape>();
    box->x = size.x;
    box->y = size.y;
    box->z = size.z;
    box->position = position;
    return box;
}

PhysicsWorld::PhysicsWorld()
{
    AddSystem<PhysicsSystem>();
    AddSystem<CharacterControllerSystem>();
    AddSystem<TransformsSynchronizeSystem>();
    m_listener.Connect( GetEventBus() );
    m_listener.Subscribe<PhysicsSleepEvent>(
        [this]( const PhysicsSleepEvent& event ) { sleepers.push_back( event.entity ); } );
}

void PhysicsWorld::Run( float seconds, float frame )
{
    for ( long frames = std::lround( seconds / frame ); frames > 0; --frames )
        Update( frame );
}

Entity PhysicsWorld::Spawn( const Math::Transform& place, const Vector<PhysicsObjectDesc>& objects )
{
    const Entity ent = SpawnEntity( *this, place );
    AddComponent( ent, PhysicsComponent( { objects } ) );
    return ent;
}

Entity PhysicsWorld::SpawnCrate( const Math::Vector3& position )
{
    return Spawn( { .position = position },
        { { .create_flags = PhysicsObjectDesc::DYNAMIC, .Shapes = { MakeBox( { 1, 1, 1 } ) } } } );
}

Entity PhysicsWorld::SpawnGround()
{
    return Spawn( {}, { { .Shapes = { MakeBox( { 100, 2, 100 }, cDown ) } } } );
}

Math::Transform& PhysicsWorld::GetLocal( Entity ent )
{
    return GetComponent<TransformComponent>( ent )->local;
}

physx::PxRigidActor& PhysicsWorld::GetActor( Entity ent, int index )
{
    return *GetComponent<PhysicsComponent>( ent )->GetObjects()[index].actor;
}

PhysicsQueryHit PhysicsWorld::Cast(
    const Math::Vector3& origin, const Math::Vector3& direction, const physx::PxFilterData& filter )
{
    PhysicsBatchQuery* rays = GetScene().CreateBatchQuery( 1, 1, PhysicsQueryKind::Raycast );
    rays->Raycast( origin, direction, 100, 1, filter, nullptr );
    rays->Execute();
    const PhysicsQueryHit hit = rays->GetResults()->count ? *rays->GetResults()->hits : PhysicsQueryHit();
    GetScene().ReleaseBatchQuery( rays );
    return hit;
}

PhysicsTest::PhysicsTest()
{
    InitTaskScheduler();
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    std::filesystem::create_directory( data / "scripts" );
    std::ofstream( data / "scripts/collision_matrix.kvp" )
        << "debris \"world|debris\"\nghost \"unit\"\nunit \"\"\n";
    std::ofstream( data / "scripts/physics_materials.kvp" )
        << "ice\n{\nfriction 0\n}\nrubber\n{\nfriction 1\nrestitution 0.9\n}\n";
    vfs.AddAndWait( VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( data / "" ) } } } );
    ResourceManager::Instance()->Initialize( &vfs );
}

PhysicsTest::~PhysicsTest()
{
    ResourceManager::Instance()->Shutdown();
    ShutdownTaskScheduler();
}

void PhysicsTest::Write( const std::string& file, const std::string& bytes )
{
    WriteWholeFile( data / file, bytes );
    const bool isMesh = file.ends_with( ".nxs" );
    const StringHash name( isMesh ? file : file.substr( 0, file.find( '.' ) ) );
    while ( !ResourceManager::Instance()->FindResource(
        name, isMesh ? GetTypeHash<PhysxMesh>() : GetTypeHash<EntityBlueprint>() ) )
        std::this_thread::sleep_for( std::chrono::milliseconds( 1 ) );
}

void PhysicsTest::WriteBlueprint( const std::string& name, const std::string& components )
{
    Write( name + ".blueprint",
        "EntityBlueprint\n{\nname \"" + name + "\"\ncomponents\n{\n" + components + "\n}\n}\n" );
}

} // namespace Vorl
