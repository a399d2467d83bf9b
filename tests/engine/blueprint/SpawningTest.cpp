#include <engine/blueprint/BlueprintTest.h>

#include <support/Eventually.h>
#include <support/Unfold.h>
#include <vorl/blueprint/DescribedComponent.h>
#include <vorl/blueprint/SpawnCommands.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/serialization/BinarySerializer.h>
#include <vorl/world/AttachmentDesc.h>
#include <vorl/world/ParentComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/WorldListener.h>

using namespace Vorl;
using testing::ElementsAre;

namespace
{

/// A component that cannot be stored; templates hold a description of it.
struct Sprite
{
    const char* image = nullptr;

    static void Describe( TypeBuilder<Sprite>& type ) { type.Flags( TF_NO_LAYOUT_CHECK ); }
};

struct SpriteDesc
{
    int image = 0;

    static void Describe( TypeBuilder<SpriteDesc>& type ) { type.Field( "image", &SpriteDesc::image ); }
};

class SpriteManager final : public ComponentManagerBase
{
public:
    using Component = Sprite;

    void OnRegistered( World& world ) override { RegisterDescription<Sprite, SpriteDesc>( world, *this ); }

    void Pack( const World& world, Entity ent, EntityTemplate& target )
    {
        const Sprite* const sprite = world.GetComponent<Sprite>( ent );
        target.AddComponent<SpriteDesc>()->image = int( sprite->image - cImages );
    }

    void Unpack( World& world, Entity ent, const EntityTemplate& source )
    {
        world.GetComponent<Sprite>( ent )->image = cImages + source.FindComponent<SpriteDesc>()->image;
    }

    static constexpr char cImages[] = "0123456789";
};

const bool s_filed = FileTypes<SpriteDesc>() && FileComponents<SpriteManager>();

} // namespace

struct SpawningTest
    : BlueprintTest
    , WorldListener
{
    SpawningTest()
    {
        world.AddListener( *this );
        blueprint->m_template.AddComponent<Points>()->points = 1;
    }

    void OnEntitySpawned( World&, Entity ent ) override { spawned.push_back( ent ); }

    void OnEntityRemoved( World&, Entity ) override {}

    int GetPoints( Entity ent )
    {
        const Points* const points = world.GetComponent<const Points>( ent );
        return points ? points->points : -1;
    }

    Math::Vector3 GetPosition( Entity ent )
    {
        return world.GetComponent<const TransformComponent>( ent )->world.position;
    }

    World world;
    std::vector<Entity> spawned;
    SharedPtr<EntityBlueprint> blueprint = MakeShared<EntityBlueprint>( "tested" );
    const Math::Transform place{ .position = { 1, 2, 3 } };
};

TEST_F( SpawningTest, EntitiesGetWhatTheirTemplateAndItsBasesHave )
{
    std::string announced;
    const auto announce = [&]( const char* name )
    {
        return [&, name]( Entity ent, void* )
        {
            announced += name;
            if ( GetPoints( ent ) != 1 )
                announced += "too early ";
        };
    };
    world.GetStore().GetCreatedCallbacks<Points>().Add( announce( "Points " ) );
    world.GetStore().GetCreatedCallbacks<LabelComponent>().Add( announce( "Label " ) );
    world.GetStore().GetCreatedCallbacks<TransformComponent>().Add( announce( "Transform " ) );

    const auto derived = MakeShared<EntityBlueprint>( "derived" );
    derived->m_template.m_baseBlueprints = { blueprint };
    derived->m_template.AddComponent<LabelComponent>()->text = "derived";
    derived->m_template.AddComponent<SpriteDesc>()->image = 4;
    derived->m_template.AddComponent<Armor>(); // which this world does not know
    const Entity ent = SpawnFromBlueprint( world, derived, place );

    EXPECT_THAT(
        reports.TakeAssertions(), ElementsAre( testing::HasSubstr( "holds `Armor`" ) ) ); // only once
    EXPECT_EQ( announced, "Transform Label Points " );
    EXPECT_EQ( spawned, std::vector{ ent } );
    EXPECT_EQ( GetPosition( ent ), place.position );
    EXPECT_EQ( world.GetComponent<const LabelComponent>( ent )->text, "derived" );
    EXPECT_EQ( *world.GetComponent<const Sprite>( ent )->image, '4' );
    EXPECT_EQ( world.GetComponent<const BlueprintComponent>( ent )->blueprint.Get(), derived.get() );

    // Once more for the same entity: its components are replaced.
    world.GetComponent<LabelComponent>( ent )->text = "changed";
    InstantiateTemplate( world, ent, derived->m_template );
    EXPECT_EQ( announced, "Transform Label Points Label Points " );
    EXPECT_EQ( world.GetComponent<const LabelComponent>( ent )->text, "derived" );

    derived->m_template.m_removedComponents.insert( GetTypeHash<Points>() );
    const Entity other =
        SpawnFromTemplate( world, derived->m_template, place, ~world.GetSignature<LabelComponent, Sprite>() );
    EXPECT_EQ( GetPoints( other ), -1 );
    EXPECT_EQ( world.GetEntitySignature( other ), world.GetSignature<TransformComponent>() );
}

TEST_F( SpawningTest, ChildrenHangUnderTheirEntity )
{
    const auto makeChild = []( EntityTemplate& parent, int points )
    {
        parent.m_children.push_back( MakeShared<EntityTemplate>() );
        parent.m_children.back()->AddComponent<Points>()->points = points;
        return parent.m_children.back();
    };
    const auto first = makeChild( blueprint->m_template, 2 );
    makeChild( *first, 3 )->AddComponent<TransformComponent>()->local.position = { 10, 0, 0 };
    first->AddComponent<AttachmentDesc>()->attachment = "hand";
    first->AddComponent<TransformComponent>()->local.position = { 100, 0, 0 };
    makeChild( *makeChild( blueprint->m_template, 4 ), 5 );

    const Entity ent = SpawnFromBlueprint( world, blueprint, place );
    std::vector<int> points;
    for ( const Entity next : spawned )
        points.push_back( GetPoints( next ) );
    EXPECT_THAT( points, ElementsAre( 3, 2, 5, 4, 1 ) );
    ASSERT_EQ( spawned.size(), 5 );
    EXPECT_EQ( world.GetParentEntity( spawned[1] ), ent );
    EXPECT_EQ( world.GetComponent<const ParentComponent>( spawned[1] )->attachment, "hand" );
    EXPECT_EQ( GetPosition( spawned[0] ), Math::Vector3( 111, 2, 3 ) );
    EXPECT_EQ( world.GetComponent<const TransformComponent>( spawned[2] ), nullptr );

    const Entity child = SpawnChild( world, blueprint, ent, "head", place, ComponentMask() );
    EXPECT_EQ( GetPosition( child ), place.position + place.position );
    EXPECT_EQ( GetPoints( child ), -1 );
    EXPECT_EQ( GetPoints( spawned[5] ), -1 );

    const ComponentMask all = cAllComponents;
    InstantiateTemplate( world, SpawnEntity( world, {} ), blueprint->m_template, {}, true, &all );
    EXPECT_EQ( GetPoints( spawned[10] ), 3 );

    const Entity near = SpawnAt( world, child, { .position = { 0, 0, 1 } } );
    EXPECT_EQ( GetPosition( near ), Math::Vector3( 2, 4, 7 ) );
    EXPECT_FALSE( world.GetParentEntity( near ).IsValid() );
    EXPECT_THROW( SpawnAt( world, Entity(), place ), AbortReported );

    // Nobody can write such a file, but several that lead to each other.
    first->m_children = { first };
    SpawnFromTemplate( world, *first, place );
    EXPECT_EQ(
        reports.TakeAssertions(), Texts{ "ERROR: a template has too many entities under each other!" } );
    first->m_children.clear();
}

TEST_F( SpawningTest, FilesThatUseEachOtherTwiceEndSomewhere )
{
    auto source = MakeShared<EntityTemplate>();
    for ( int i = 0; i < 30; ++i )
    {
        auto twice = MakeShared<EntityTemplate>();
        twice->m_children = { source, source };
        source = twice;
    }
    SpawnFromTemplate( world, *source, place );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "ERROR: a template has too many entities!" } );
    EXPECT_EQ( world.GetEntityCount(), 100'000 );
}

TEST_F( SpawningTest, TheErrorBlueprintStandsInForAMissingOne )
{
    const Entity bare = SpawnFromBlueprint( world, SharedPtr<EntityBlueprint>(), place );
    EXPECT_EQ( reports.TakeAssertions(),
        ( Texts{ "Missing blueprint ",
            "ERROR: trying to load: EntityBlueprint='error', but it does NOT exist!" } ) );
    EXPECT_EQ( GetPosition( bare ), place.position );
    EXPECT_EQ( spawned, std::vector{ bare } );

    Write( "error", "EntityBlueprint\n{\ncomponents\n{\nPoints\n{\npoints 404\n}\n}\n}" );
    for ( int i = 0; i < 3; ++i ) // each fault is told once
    {
        EXPECT_EQ( GetPoints( SpawnFromBlueprint( world, "no such one", place ) ), 404 );
        EXPECT_EQ( GetPoints( SpawnChild( world, nullptr, bare ) ), 404 );
        EXPECT_EQ( GetPoints( SpawnFromBlueprint( world, SharedPtr<EntityBlueprint>(), place ) ), 404 );
    }
    EXPECT_EQ( reports.TakeAssertions(),
        ( Texts{ "ERROR: trying to load: EntityBlueprint='no such one', but it does NOT exist!",
            "!blueprint.IsNull()" } ) );
}

TEST_F( SpawningTest, TheLatestVersionOfABlueprintIsSpawned )
{
    const auto write = [&]( const std::string& points )
    { Write( "versions", Unfold( "EntityBlueprint { components { Points { points " + points + "} } }" ) ); };
    write( "1" );
    const auto known = std::static_pointer_cast<EntityBlueprint>(
        ResourceManager::Instance()->FindResource( "versions", GetTypeHash<EntityBlueprint>() ) );
    EXPECT_EQ( GetPoints( SpawnFromBlueprint( world, known, place ) ), 1 );
    write( "2" );
    EXPECT_TRUE( Eventually( [&] { return GetPoints( SpawnFromBlueprint( world, known, place ) ) == 2; } ) );

    const auto altered = MakeShared<EntityBlueprint>( *known );
    altered->m_template.GetOrAddComponent<Points>()->points = 3;
    EXPECT_EQ( GetPoints( SpawnFromBlueprint( world, altered, place ) ), 3 );
}

TEST_F( SpawningTest, WhoRemovesAComponentThatIsDescribedLearnsTheRightName )
{
    blueprint->m_template.AddComponent<SpriteDesc>();
    const auto derived = MakeShared<EntityBlueprint>( "without_sprite" );
    derived->m_template.m_baseBlueprints = { blueprint };
    derived->m_template.m_removedComponents = { GetTypeHash<Sprite>(), GetTypeHash<Points>() };
    reports.TakeLines();
    for ( int i = 0; i < 2; ++i )
        SpawnFromBlueprint( world, derived, place );
    EXPECT_EQ( reports.TakeLines(),
        Texts{ "In blueprint `without_sprite` `removed_components` names `Sprite`, but the base has it as "
               "`SpriteDesc`: name that" } );
    derived->m_template.m_removedComponents = { GetTypeHash<SpriteDesc>() };
    EXPECT_EQ( world.GetComponent<const Sprite>( SpawnFromBlueprint( world, derived, place ) ), nullptr );
    EXPECT_EQ( reports.TakeLines(), Texts() );
    derived->m_template.m_removedComponents = { GetTypeHash<TransformComponent>() };
    SpawnFromBlueprint( world, derived, place );
    EXPECT_EQ( reports.TakeLines(), Texts{ "In blueprint `without_sprite` `removed_components` names "
                                           "`TransformComponent`, which the base does not have" } );
}

TEST_F( SpawningTest, ARemovedComponentOfATypeThatIsGoneIsToldOnce )
{
    Write( "of_old", Unfold( "EntityBlueprint { removed_components { TypeHash 12345; TypeHash Lost } "
                             "components { Points } }" ) );
    reports.TakeLines();
    for ( int i = 0; i < 2; ++i )
        EXPECT_EQ( GetPoints( SpawnFromBlueprint( world, "of_old", place ) ), 100 );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( testing::HasSubstr( "`Lost` is no TypeHash" ) ) );
    EXPECT_THAT(
        reports.TakeLines(), testing::Contains( testing::HasSubstr( "the type 12345" ) ).Times( 1 ) );
}

TEST_F( SpawningTest, PackedEntitiesCanBeSpawnedAgain )
{
    const Entity ent = SpawnFromBlueprint( world, blueprint, place );
    world.GetOrCreateComponent<Sprite>( ent )->image = SpriteManager::cImages + 7;
    world.GetComponent<Points>( ent )->points = 50;
    EntityTemplate packed;
    packed.AddComponent<Points>();
    PackEntity( world, ent, packed );
    const Entity copy = SpawnFromTemplate( world, packed, { .position = { 0, 0, 1 } } );
    EXPECT_EQ( GetPoints( copy ), 50 );
    EXPECT_EQ( *world.GetComponent<const Sprite>( copy )->image, '7' );
    EXPECT_EQ( GetPosition( copy ), Math::Vector3( 0, 0, 1 ) );
    InstantiateTemplate( world, copy, packed );
    EXPECT_EQ( GetPosition( copy ), place.position );
}

TEST_F( SpawningTest, CommandsSpawnWhenTheyAreFlushed )
{
    Write( "commanded", "EntityBlueprint\n{\ncomponents\n{\nPoints\n{\npoints 2\n}\n}\n}" );
    const Entity parent = SpawnEntity( world, place );
    const Entity dead = world.CreateEntity();
    world.RemoveEntity( dead );
    EntityCommandBuffer commands;
    SpawnEntity( commands, blueprint->m_template, place );
    SpawnEntity( commands, &blueprint->m_template, place, parent );
    SpawnEntity( commands, ResourceHandle<EntityBlueprint>( "commanded" ), place, parent );
    SpawnEntity( commands, blueprint->m_template, place, dead );
    ApplyBlueprint( commands, parent, blueprint );
    ApplyTemplate( commands, dead, blueprint->m_template );
    blueprint->m_template.AddComponent<LabelComponent>();
    EXPECT_EQ( spawned.size(), 0 );
    commands.Flush( world );

    ASSERT_EQ( spawned.size(), 4 );
    EXPECT_EQ( world.GetComponent<const LabelComponent>( spawned[0] ), nullptr );
    EXPECT_NE( world.GetComponent<const LabelComponent>( spawned[1] ), nullptr );
    EXPECT_EQ( GetPoints( spawned[2] ), 2 );
    EXPECT_EQ( world.GetParentEntity( spawned[2] ), parent );
    EXPECT_EQ( spawned[3], parent );
    EXPECT_EQ( GetPoints( parent ), 1 );
}

TEST_F( SpawningTest, SavedEntitiesKeepTheirBlueprint )
{
    Write( "saved", "EntityBlueprint\n{\ncomponents\n{\nPoints\n}\n}" );
    const Entity ent = SpawnFromBlueprint( world, "saved", place );
    MemoryStream stream;
    BinarySerializer writer( stream, BinarySerializer::Mode::Writing );
    world.Save( writer );

    World loaded;
    stream.Seek( 0, SeekOrigin::Start );
    BinarySerializer reader( stream, BinarySerializer::Mode::Reading );
    EXPECT_TRUE( loaded.Load( reader ) );
    EXPECT_EQ( loaded.GetComponent<const BlueprintComponent>( ent )->blueprint.Get(),
        GetBlueprint( "saved" ).get() );
}
