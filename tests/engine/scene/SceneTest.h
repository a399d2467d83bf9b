#pragma once

#include <gmock/gmock.h>

#include <support/Eventually.h>
#include <support/ReportRecorder.h>
#include <vorl/scene/CameraComponent.h>
#include <vorl/scene/FlatMeshRenderable.h>
#include <vorl/scene/GraphicsFrameDriver.h>
#include <vorl/scene/GraphicsSynchronizeSystem.h>
#include <vorl/scene/MeshComponent.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

using namespace Vorl;
using Math::Vector3;

/// Puts a file among the resources of the process, which has the materials "stone", "moss" and "glass" (group 70), and
/// "box.mesh" and "tower.mesh" with one and three parts of stone.
void WriteData( const std::string& path, const std::string& bytes );

/// A mesh file with a triangle for each material, whose box reaches that far each way.
std::string MakeMeshFile( const std::vector<std::string>& materials, float reach = 1 );

/// What the converter makes of the sample reed.
const std::string& GetReedFile();

/// Writes a mesh file, and waits until it is known.
void AddMeshFile( const std::string& path, const std::string& bytes );

MATCHER_P( IsAt, place, "" )
{
    *result_listener << "is at " << arg.x << " " << arg.y << " " << arg.z;
    return ( arg - place ).Length() < 0.001f;
}

inline Vector3 GetPosition( const Math::Matrix4& matrix )
{
    return { matrix.rows[0].w, matrix.rows[1].w, matrix.rows[2].w };
}

/// A world with a scene and a render side, whose last frame stays to be looked at.
struct SceneTest
    : testing::Test
    , RenderFrameListener
{
    using Pace = GraphicsFrameDriver::Pace;
    static constexpr float cStep = 0.125f;

    explicit SceneTest( Pace pace = Pace::Newest );

    void FrameEnd( RenderFrame& done ) override { frame = &done; }

    /// One update, and one frame so many seconds after the last.
    void Step( float seconds = cStep );

    template<class Component>
    Entity Spawn( Component component, const Vector3& position = {} )
    {
        const Entity ent = world.CreateEntity();
        world.AddComponent( ent, TransformComponent{ { .position = position }, { .position = position } } );
        world.AddComponent( ent, std::move( component ) );
        return ent;
    }

    /// It looks along X.
    Entity AddCamera( const char* name = "main", const Vector3& position = {} )
    {
        return Spawn( CameraComponent( { .name = name } ), position );
    }

    Entity AddBox( const Vector3& position = { 10, 0, 0 }, const char* mesh = "box.mesh" )
    {
        return Spawn( MeshComponent( mesh ), position );
    }

    MeshComponent& GetMesh( Entity ent ) { return *world.GetComponent<MeshComponent>( ent ); }

    Math::Transform& GetPlace( Entity ent ) { return world.GetComponent<TransformComponent>( ent )->world; }

    /// Bone n has been bound at the height n.
    void GiveBones( Entity ent, int count )
    {
        Vector<Math::Transform> inverse;
        for ( int bone = 0; bone < count; ++bone )
            inverse.push_back( { .position = { 0, -float( bone ), 0 } } );
        world.RemoveComponents<SkeletonComponent>( ent );
        world.AddComponent( ent, SkeletonComponent( MakeShared<Skeleton>( BoneTable( Vector<Bone>( count ) ),
                                     Vector<Math::Transform>( count ), inverse ) ) );
    }

    Math::Transform& GetBone( Entity ent, int bone )
    {
        return world.GetComponent<SkeletonComponent>( ent )->GetPose(
            SkeletonComponent::POSE_GRAPHICS )[bone];
    }

    /// In the order of their handles.
    static std::vector<Entity> GetSeen( const GraphicsCamera& view );

    /// In the last frame; it throws when there is none.
    const FrameNode& GetNode( Entity ent ) const;

    const FlatMeshRenderable& GetRecord( Entity ent ) const
    {
        return FlatMeshRenderable::Of( GetNode( ent ) );
    }

    Texts GetMaterials( Entity ent ) const;

    const Pace pace;
    ReportRecorder reports;
    const SharedPtr<GraphicsScene> scene = MakeShared<GraphicsScene>();
    World world;
    GraphicsFrameDriver driver;
    const RenderFrame* frame = nullptr;
};
