#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/world/ParentComponent.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/TransformsSynchronizeSystem.h>
#include <vorl/world/World.h>

namespace Vorl
{
namespace
{

class TransformsTest : public testing::Test
{
protected:
    Entity Place( const Math::Vector3& position, Entity parent = {}, IdString attachment = {} )
    {
        const Entity ent = world.CreateEntity();
        world.AddComponent<TransformComponent>( ent )->local.position = position;
        if ( parent.IsValid() )
            world.AttachToParent( ent, parent, attachment );
        return ent;
    }

    Math::Vector3 GetWorldPosition( Entity ent )
    {
        return world.GetComponent<const TransformComponent>( ent )->world.position;
    }

    ReportRecorder reports;
    World world;
};

TEST_F( TransformsTest, SettingAWorldTransformUndoesThatOfTheParent )
{
    const Entity parent = Place( { 10, 0, 0 } );
    world.GetComponent<TransformComponent>( parent )->local.scale = Math::Vector3( 2 );
    const Entity child = Place( {}, parent );
    world.SetWorldTransform( child, { {}, { 14, 0, 0 }, Math::Vector3( 1 ) } );
    const auto* transform = world.GetComponent<const TransformComponent>( child );
    EXPECT_EQ( transform->local.position, Math::Vector3( 2, 0, 0 ) );
    EXPECT_EQ( transform->local.scale, Math::Vector3( 0.5f ) );
    EXPECT_EQ( transform->world, Math::Transform() );
    EXPECT_EQ( world.GetWorldTransform( child ).position, Math::Vector3( 14, 0, 0 ) );
}

TEST_F( TransformsTest, TheFramePassAgreesWithSingleUpdates )
{
    // Chains whose ends come first, in several storage groups and more than one task has.
    std::vector<Entity> entities;
    for ( int chain = 0; chain < 1500; ++chain )
    {
        const Entity last = Place( { 0, 0, 1 } );
        const Entity middle = Place( { 0, 1, 0 } );
        const Entity first = Place( { float( chain ), 0, 0 } );
        world.AttachToParent( last, middle );
        world.AttachToParent( middle, first );
        entities.insert( entities.end(), { last, middle, first } );
    }
    world.AddSystem<TransformsSynchronizeSystem>();
    InitTaskScheduler();
    world.Update( 0 );
    ShutdownTaskScheduler();
    for ( int chain = 0; chain < 1500; ++chain )
        EXPECT_EQ( GetWorldPosition( entities[chain * 3] ), Math::Vector3( float( chain ), 1, 1 ) );
    const auto before = *world.GetComponent<const TransformComponent>( entities[30] );
    EXPECT_EQ( world.GetWorldTransform( entities[30] ), before.world );
}

TEST_F( TransformsTest, OnlyWhatMovesCountsAsChanged )
{
    const Entity ent = Place( { 1, 2, 3 } );
    world.AddSystem<TransformsSynchronizeSystem>();
    world.Update( 0, GetInlineExecutor() );
    const auto getVersion = [&]
    {
        std::uint32_t version = 0;
        world.GetStore().VisitStorageGroups( world.GetSignature<TransformComponent>(), {},
            [&]( DefaultEcsGroup& group )
            { version = group.GetColumnVersion( world.GetComponentId<TransformComponent>() ); } );
        return version;
    };
    const std::uint32_t version = getVersion();
    world.Update( 0, GetInlineExecutor() );
    EXPECT_EQ( getVersion(), version );
    world.GetComponent<TransformComponent>( ent )->local.position = {};
    world.Update( 0, GetInlineExecutor() );
    EXPECT_GT( getVersion(), version );
    EXPECT_EQ( GetWorldPosition( ent ), Math::Vector3() );
}

TEST_F( TransformsTest, EntitiesHangFromBones )
{
    const auto skeleton = MakeShared<const Skeleton>( BoneTable( { { "hip", {} }, { "hand", "hip" } } ),
        Vector<Math::Transform>{ {}, { {}, { 0, 5, 0 } } }, Vector<Math::Transform>( 2 ) );
    const Entity parent = Place( { 1, 0, 0 } );
    world.AddComponent( parent, SkeletonComponent( skeleton ) );
    const Entity sword = Place( { 0, 0, 1 }, parent, "hand" );
    const Entity lost = Place( { 0, 0, 1 }, parent, "tail" );
    EXPECT_EQ( world.GetWorldTransform( sword ).position, Math::Vector3( 1, 5, 1 ) );
    EXPECT_EQ( world.GetWorldTransform( lost ).position, Math::Vector3( 1, 0, 1 ) );
    world.SetWorldTransform( sword, {} );
    EXPECT_EQ( world.GetWorldTransform( sword ).position, Math::Vector3() );
}

TEST_F( TransformsTest, AnEntityCannotHangUnderItself )
{
    const Entity top = Place( {} );
    const Entity middle = Place( {}, top );
    const Entity end = Place( {}, middle );
    world.AttachToParent( top, end );
    world.AttachToParent( top, top );
    const std::string report = "An entity cannot hang under itself. Entity: " + std::to_string( top.GetId() );
    EXPECT_EQ( reports.TakeAssertions(), Texts( { report, report } ) );
    EXPECT_EQ( world.GetRoot( end ), top );
    EXPECT_EQ( world.GetParentEntity( end ), middle );

    // One that was written by hand is noticed when somebody walks along it.
    world.GetComponent<ParentComponent>( middle )->parent = end;
    world.UpdateWorldTransform( end );
    EXPECT_EQ( reports.TakeAssertions().size(), 1 );
}

TEST_F( TransformsTest, ChildrenKeepTheirOrderWhileOthersComeAndGo )
{
    const Entity parent = Place( {} );
    Vector<Entity> expected;
    for ( int i = 0; i < 300; ++i )
    {
        expected.push_back( Place( {}, parent ) );
        if ( i % 3 != 0 )
        {
            const auto gone = expected.begin() + i * 7 % expected.size();
            i % 2 ? world.Detach( *gone ) : world.RemoveEntity( *gone );
            expected.erase( gone );
        }
        Vector<Entity> children;
        world.GetChildEntities( parent, children );
        ASSERT_EQ( children, expected );
    }
}

TEST_F( TransformsTest, AskingForChildrenChangesNoComponent )
{
    const Entity top = Place( {} );
    const Entity end = Place( {}, Place( {}, top ) );
    const ParentComponent& link = *world.GetComponent<const ParentComponent>( end );
    const int depth = link.depth;
    Vector<Entity> below;
    world.GetChildEntities( top, below, true );
    EXPECT_EQ( below.size(), 2 );
    EXPECT_EQ( link.depth, depth );

    world.AddComponent<ParentComponent>( top );
    EXPECT_EQ(
        reports.TakeAssertions(), Texts{ "A ParentComponent names no parent: use AttachToParent. Entity: " +
                                         std::to_string( top.GetId() ) } );
}

TEST_F( TransformsTest, DetachingAndTheEndOfAParentLeaveTheLocalTransform )
{
    const Entity parent = Place( { 5, 0, 0 } );
    const Entity child = Place( { 1, 0, 0 }, parent );
    const Entity other = Place( { 2, 0, 0 }, parent );
    world.AttachToParent( child, Entity() );
    EXPECT_EQ( reports.TakeAssertions(),
        Texts{ "Attaching to invalid parent! Entity: " + std::to_string( child.GetId() ) } );
    EXPECT_EQ( world.GetWorldTransform( child ).position, Math::Vector3( 1, 0, 0 ) );
    world.GetStore().RemoveEntity( parent );
    EXPECT_EQ( world.GetWorldTransform( other ).position, Math::Vector3( 2, 0, 0 ) );
    EXPECT_FALSE( world.GetParentEntity( other ).IsValid() );
}

} // namespace
} // namespace Vorl
