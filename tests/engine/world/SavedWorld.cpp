#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/data/PTree.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/serialization/BinarySerializer.h>
#include <vorl/serialization/TextSerializer.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/TransformInstance.h>
#include <vorl/world/World.h>

namespace Vorl
{
namespace
{

TEST( SavedWorld, GoesOnWithTheSameEntities )
{
    ReportRecorder reports;
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    MemoryStream stream;
    World world;
    const Entity parent = world.CreateEntity();
    const Entity child = world.CreateEntity();
    world.AddComponent<TransformComponent>( parent )->local.position = { 1, 0, 0 };
    world.AddComponent<TransformComponent>( child )->local.position = { 0, 1, 0 };
    world.AddComponent( parent, SkeletonComponent( nullptr ) );
    world.AttachToParent( child, parent );
    BinarySerializer writer( stream, SerializationArchive::Mode::Writing );
    EXPECT_TRUE( world.Save( writer ) );

    World other;
    const Entity replaced = other.CreateEntity();
    other.AddComponent<TransformComponent>( replaced );
    const std::uint32_t size = stream.GetSize();
    stream.Seek( 0, SeekOrigin::Start );
    BinarySerializer reader( stream, SerializationArchive::Mode::Reading );
    EXPECT_TRUE( other.Load( reader ) );
    EXPECT_EQ( stream.Tell(), size );
    EXPECT_EQ( other.GetEntityCount(), 2 );
    EXPECT_EQ( other.GetWorldTransform( child ).position, Math::Vector3( 1, 1, 0 ) );
    Vector<Entity> children;
    other.GetChildEntities( parent, children );
    EXPECT_EQ( children, Vector<Entity>{ child } );
    other.RemoveEntity( parent );
    EXPECT_EQ( other.GetEntityCount(), 0 );
}

TEST( SavedWorld, TransformsAreStoredAsFarAsTheyAreNotComputed )
{
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    PTree tree;
    TextSerializer writer( tree, SerializationArchive::Mode::Writing );
    TransformComponent transform{ { {}, { 1, 2, 3 } }, { {}, { 4, 5, 6 } } };
    TransformInstance instance( 3 + 32, 1000 );
    writer.Serialize( "transform", transform );
    writer.Serialize( "instance", instance );

    TextSerializer reader( tree );
    TransformComponent loaded;
    TransformInstance loadedInstance;
    EXPECT_TRUE( reader.Serialize( "transform", loaded ) );
    EXPECT_TRUE( reader.Serialize( "instance", loadedInstance ) );
    EXPECT_EQ( loaded.local, transform.local );
    EXPECT_EQ( loaded.world, Math::Transform() );
    EXPECT_EQ( loadedInstance.GetLevel(), 3 );
    EXPECT_EQ( loadedInstance.GetIndexWithSlot(), 1000 );
}

} // namespace
} // namespace Vorl
