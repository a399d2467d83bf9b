#include <support/ReportRecorder.h>
#include <support/TextForm.h>
#include <vorl/component/CameraControllers.h>
#include <vorl/component/DatabaseComponent.h>
#include <vorl/component/IdComponent.h>
#include <vorl/component/LifeTimeComponent.h>
#include <vorl/component/NavigationComponents.h>
#include <vorl/component/NodeCullerComponent.h>
#include <vorl/component/Players.h>
#include <vorl/component/SpawnComponents.h>
#include <vorl/component/TeamComponents.h>
#include <vorl/component/VibrateComponent.h>
#include <vorl/identity/TeamManager.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/serialization/BinarySerializer.h>
#include <vorl/world/World.h>

using namespace Vorl;
using namespace testing;

namespace
{

struct StoredFormsTest : Test
{
    StoredFormsTest() { GetTypeRegistrar().RunAll( GetTypeRegistry() ); }

    ReportRecorder reports;
};

TEST_F( StoredFormsTest, EveryComponentIsSavedAndLoadedWithItsDefaults )
{
    World world;
    Vector<int> ids;
    world.GetStore().VisitComponentManagers(
        [&]( int id, const ComponentManagerBase& manager )
        {
            if ( !manager.IsStored() || manager.m_typeHash == ToTypeHash( "ParentComponent" ) )
                return;
            ids.push_back( id );
            EXPECT_TRUE( manager.GetComponentType().IsLayoutOptimal( false ) )
                << manager.GetComponentType().GetName();
        } );
    for ( const int id : ids )
        world.GetStore().CreateComponentNotified( world.CreateEntity(), id );

    PTree tree;
    TextSerializer textWriter( tree, TextSerializer::Mode::Writing );
    MemoryStream stream;
    BinarySerializer binaryWriter( stream, BinarySerializer::Mode::Writing );
    ASSERT_TRUE( world.Save( textWriter ) && world.Save( binaryWriter ) );
    stream.Seek( 0, SeekOrigin::Start );
    TextSerializer textReader( tree );
    BinarySerializer binaryReader( stream, BinarySerializer::Mode::Reading );
    for ( SerializationArchive* reader :
        std::initializer_list<SerializationArchive*>{ &textReader, &binaryReader } )
    {
        World loaded;
        EXPECT_TRUE( loaded.Load( *reader ) );
        Vector<Entity> entities;
        loaded.CollectLiveEntities( entities );
        EXPECT_EQ( entities.size(), ids.size() );
    }
}

TEST_F( StoredFormsTest, ATeamIsKnownByItsNameAndInOldSavesByItsIndex )
{
    const TeamId first = TeamManager::Instance().AddTeam( "first" );
    const TeamId second = TeamManager::Instance().AddTeam( "second" );
    EXPECT_EQ( StoredText( TeamComponent{ second }, "team_name" ), "second" );
    const std::string index = "team\n{\nidx " + std::to_string( first.m_idx ) + "\n}\n";
    EXPECT_EQ( FromText<TeamComponent>( index + "team_name second" ).team, second );
    EXPECT_EQ( FromText<TeamComponent>( index ).team, first );
}

TEST_F( StoredFormsTest, NumbersThatAreStoredAsWords )
{
    EXPECT_EQ( FromText<LifeTimeDesc>( "type pre_dissolve" ).type, LifeTimeType::PreDissolve );
    EXPECT_EQ( FromText<LifeTimeComponent>( "type Camera" ).type, LifeTimeType::Normal );
    EXPECT_EQ( StoredText( LifeTimeDesc{ 1, LifeTimeType( 7 ) }, "type" ), "effect" );
    EXPECT_EQ( FromText<VibrateComponent>( "player green" ).player, 2 );
    EXPECT_EQ( FromText<VibrateComponent>( "player Blue" ).player, 4 );
    EXPECT_EQ( StoredText( VibrateComponent{ .player = 3 }, "player" ), "blue" );
    EXPECT_EQ( StoredText( VibrateComponent{}, "player" ), "both" );

    auto culler = FromText<NodeCullerComponent>( "cost_type \"water|mud\"" );
    EXPECT_EQ( FromText<NavMeshMovementComponent>( "ignore_cost_mask mud" ).ignore_cost_mask, 0b100 );
    culler.cost_type |= 0x80000001;
    EXPECT_EQ( StoredText( culler, "cost_type" ), "water|mud" );
    EXPECT_EQ( StoredText( culler, "nodes" ), "(missing)" );
}

TEST_F( StoredFormsTest, HashesFollowTheNames )
{
    auto id = FromText<IdComponent>( "name door\ngroup hall\ngruop yard" );
    EXPECT_THAT( reports.TakeLines(), testing::Contains( testing::HasSubstr( "`gruop` means nothing" ) ) );
    EXPECT_EQ( id.GetNameHash(), StringHash( "door" ) );
    EXPECT_EQ( id.GetGroupHash(), StringHash( "hall" ) );
    id.SetName( "gate" );
    id.SetGroup( "" );
    EXPECT_EQ( Reloaded( id ).GetNameHash(), StringHash( "gate" ) );
    EXPECT_EQ( id.GetGroupHash(), StringHash() );
}

TEST_F( StoredFormsTest, ListsAndDatabasesStandInTheirOwnersNode )
{
    const auto choice =
        FromText<RandomBlueprintDesc>( "Blueprint\n{\nblueprint oak\n}\nBlueprint\n{\nblueprint elm\n}" );
    ASSERT_EQ( choice.blueprints.size(), 2 );
    EXPECT_EQ( choice.blueprints[1].blueprint, IdString( "elm" ) );

    DatabaseComponent first;
    first.GetDatabase().Set( "ammo", 12 );
    EXPECT_TRUE( ToTree( first ).HasChild( "value.Integers" ) );
    DatabaseComponent copy = first;
    copy.GetDatabase().Set( "ammo", 3 );
    EXPECT_EQ( Reloaded( first ).GetDatabase().Get<int>( "ammo" ), 12 );
    copy = std::move( first );
    EXPECT_FALSE( DatabaseComponent( first ).GetDatabase().Has<int>( "ammo" ) );
}

TEST_F( StoredFormsTest, CachedMovementsStayWithTheOriginal )
{
    NavMeshMovementComponent first;
    auto* const cache = reinterpret_cast<CachedMovement*>( &reports );
    first.cached_movement = cache;
    EXPECT_EQ( NavMeshMovementComponent( first ).cached_movement.Get(), nullptr );
    EXPECT_EQ( NavMeshMovementComponent( std::move( first ) ).cached_movement.Get(), cache );
    EXPECT_EQ( first.cached_movement.Get(), nullptr );
}

TEST_F( StoredFormsTest, AProfileIsLoadedOnlyWithItsStore )
{
    UserGameProfile profile;
    profile.profile_name = "Ada";
    profile.RegisterComponent<PlayerInfo>();
    const Entity player = profile.CreateEntity();
    profile.CreateComponent<PlayerInfo>( player )->id = "blue";
    EXPECT_EQ( Reloaded( profile ).profile_name, "Ada" );

    PTree nameless = ToTree( profile );
    nameless.GetChild( "value" ).begin()->first = "other";
    UserGameProfile loaded;
    EXPECT_TRUE( TextSerializer( nameless ).Serialize( "value", loaded ) );
    EXPECT_EQ( loaded.profile_name, "" );
    EXPECT_EQ( loaded.GetComponent<PlayerInfo>( player )->id, "blue" );

    EXPECT_FALSE(
        TextSerializer( ParseKvp( "value\n{\nprofile_name Bob\n}" ) ).Serialize( "value", profile ) );
    EXPECT_THAT( reports.TakeAssertions(), SizeIs( 1 ) );
    EXPECT_EQ( profile.profile_name, "Ada" );

    UserGameProfile other;
    other.RegisterComponent<PlayerInfo>();
    other.CreateComponent<PlayerInfo>( other.CreateEntity() )->id = "red";
    other.CreateComponent<PlayerInfo>( other.CreateEntity() );
    EXPECT_TRUE( TextSerializer( ToTree( profile ) ).Serialize( "value", other ) );
    EXPECT_EQ( other.GetEntityCount(), 1u );
    EXPECT_EQ( other.GetComponent<PlayerInfo>( player )->id, "blue" );
}

TEST_F( StoredFormsTest, AProfileOfASavedGameOutlivesAValueThatIsNoMore )
{
    Vector<UserGameProfile> profiles( 2 );
    for ( UserGameProfile& profile : profiles )
    {
        profile.RegisterComponent<PlayerInfo>();
        profile.CreateComponent<PlayerInfo>( profile.CreateEntity() )->id = "blue";
    }
    PTree tree = ToTree( profiles );
    tree.GetChild( "value.UserGameProfile.PlayerInfo.is_leading_player" ).SetValue( "maybe" );

    Vector<UserGameProfile> loaded;
    EXPECT_FALSE( TextSerializer( tree ).Serialize( "value", loaded ) );
    EXPECT_EQ( loaded.size(), 0 );
    EXPECT_THAT( reports.TakeAssertions(), Contains( HasSubstr( "not all components" ) ) );

    TextSerializer reader( tree );
    const SalvageScope salvage( reader );
    EXPECT_TRUE( reader.Serialize( "value", loaded ) );
    EXPECT_FALSE( salvage.IsWhole() );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "`maybe` is no bool" ) ) );
    ASSERT_EQ( loaded.size(), 2 );
    EXPECT_EQ( loaded[0].GetComponent<PlayerInfo>( Entity( 0, 0 ) )->id, "blue" );
}

TEST( CameraNode, LooksWhereItsEntityDoes )
{
    const Math::Transform node = ToCameraNodeTransform( { .position = { 1, 2, 3 } } );
    EXPECT_NEAR( RotateVector( node.orientation, { 0, 0, -1 } ).x, 1, 1e-6 );
    EXPECT_EQ( node.position, Math::Vector3( 1, 2, 3 ) );
}

} // namespace
