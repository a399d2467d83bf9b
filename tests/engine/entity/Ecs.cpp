#include <vorl/entity/Ecs.h>

#include <gmock/gmock.h>

#include <engine/entity/TestComponents.h>
#include <support/ReportRecorder.h>

namespace Vorl
{
namespace
{

class EcsTest : public testing::Test
{
protected:
    EcsTest() { RegisterTestComponents( m_store ); }

    template<class... Components>
    std::vector<int> GetPoints( const ComponentMask& exclude = {}, const SharedComponentHashes& shared = {} )
    {
        std::vector<int> points;
        m_store.VisitStorageGroups(
            m_store.BuildComponentSignature<Components...>(), exclude,
            [&]( DefaultEcsGroup& group )
            {
                group.ForEach<const Points>(
                    [&]( Entity, const Points& component ) { points.push_back( component.points ); } );
            },
            shared );
        return points;
    }

    ReportRecorder m_reports;
    Ecs m_store;
};

TEST_F( EcsTest, VisitsTheLastEntityFirst )
{
    m_store.CreateEntityWith( Points{ 1 }, Label() );
    m_store.CreateEntityWith( Points{ 2 } );
    m_store.CreateEntityWith( Points{ 3 }, Label() );
    m_store.CreateEntityWith( Points{ 4 }, Tag() );
    m_store.CreateEntityWith( Label() );
    using Values = std::vector<int>;
    EXPECT_EQ( GetPoints<Points>(), ( Values{ 3, 1, 2, 4 } ) ); // groups as they were made
    EXPECT_EQ( ( GetPoints<Points, Label>() ), ( Values{ 3, 1 } ) );
    EXPECT_EQ( GetPoints<Points>( m_store.BuildComponentSignature<Label>() ), ( Values{ 2, 4 } ) );
    EXPECT_EQ( GetPoints<Points>( m_store.BuildComponentSignature<Label, Tag>() ), ( Values{ 2 } ) );
    EXPECT_EQ( GetPoints<>(), Values() );
    EXPECT_EQ( ( GetPoints<Points, Aligned>() ), Values() );
    EXPECT_EQ( GetPoints<Points>( m_store.BuildComponentSignature<Points>() ).size(), 4u );
    EXPECT_EQ( m_reports.TakeAssertions(), Texts{ "Include and exclude mask overlap" } );
}

TEST_F( EcsTest, PagesHoldWhatFits )
{
    struct Small
    {
        std::int8_t bytes[4];
    };

    struct Odd
    {
        std::int8_t bytes[5];
    };

    m_store.RegisterComponent<Small>();
    m_store.RegisterComponent<Odd>();
    const auto getEntitiesPerPage = [&]( const ComponentMask& signature )
    {
        StorageGroupId id;
        id.m_signature = signature;
        return DefaultEcsGroup( m_store, id ).GetEntitiesPerPage();
    };
    EXPECT_EQ( getEntitiesPerPage( {} ), 16384 );
    EXPECT_EQ( getEntitiesPerPage( m_store.BuildComponentSignature<Tag>() ), 16384 );
    EXPECT_EQ( ( getEntitiesPerPage( m_store.BuildComponentSignature<Points, Small>() ) ), 2048 );
    EXPECT_EQ( ( getEntitiesPerPage( m_store.BuildComponentSignature<Small, Odd>() ) ), 1820 );

    // The second type begins at a multiple of 32 bytes, for which one entity has to go.
    struct alignas( 32 ) Wide
    {
        std::int8_t bytes[32];
    };

    struct Byte
    {
        std::int8_t byte;
    };

    m_store.RegisterComponent<Wide>();
    m_store.RegisterComponent<Byte>();
    EXPECT_EQ( ( getEntitiesPerPage( m_store.BuildComponentSignature<Odd, Wide, Byte>() ) ), 16384 / 38 - 1 );
}

TEST_F( EcsTest, StampsWhatIsWritten )
{
    const int points = m_store.GetComponentId<Points>();
    const int label = m_store.GetComponentId<Label>();
    Entity ent;
    for ( int i = 0; i < 1000; ++i )
        ent = m_store.CreateEntityWith( Points(), Label() );
    Vector<DefaultEcsGroup*> groups;
    m_store.VisitStorageGroupsMatching( groups, m_store.BuildComponentSignature<Label>(), {} );
    ASSERT_EQ( groups.size(), 1u );
    DefaultEcsGroup& group = *groups[0];
    const int lastPage = group.GetPageCount() - 1;
    ASSERT_GT( lastPage, 0 );

    EXPECT_EQ( m_store.SetVersion( 5 ), 1u );
    m_store.GetComponent<const Points>( ent );
    EXPECT_EQ( group.GetColumnVersion( points ), 1u );
    m_store.GetComponent<Points>( ent );
    EXPECT_EQ( group.GetPageVersion( lastPage, points ), 5u );
    EXPECT_EQ( group.GetPageVersion( 0, points ), 1u );
    EXPECT_EQ( group.GetColumnVersion( points ), 5u );
    EXPECT_EQ( group.GetColumnVersion( label ), 1u );
    m_store.SetVersion( 6 );
    m_store.Visit<const Points, Label>( []( Entity, const Points&, Label& ) {} );
    EXPECT_EQ( group.GetColumnVersion( points ), 5u );
    EXPECT_EQ( group.GetPageVersion( 0, label ), 6u );

    // Whoever moves into a gap brings the version of the page along.
    m_store.RemoveEntity( group.GetEntity( 0 ) );
    EXPECT_EQ( group.GetPageVersion( 0, points ), 5u );
}

TEST_F( EcsTest, TellsWhereComponentsGo )
{
    const Entity ent = m_store.CreateEntityWith( Points{ 1 }, Label() );
    const Entity other = m_store.CreateEntityWith( Points{ 2 }, Label() );
    std::vector<void*> places;
    m_store.RequireComponentManager<Points>().m_movedCallbacks.Add(
        [&]( Entity moved, void* from, void* to )
        {
            if ( moved == ent )
                places = { from, to };
        } );
    bool wasThere = false;
    m_store.GetRemovedCallbacks<Label>().Add(
        [&]( Entity removed, void* ) { wasThere = m_store.GetComponent<const Label>( removed ); } );
    void* const former = m_store.GetComponent<Points>( ent );
    const auto added = m_store.SetSignature( ent, m_store.BuildComponentSignature<Points, Aligned>() );
    EXPECT_EQ( added, m_store.BuildComponentSignature<Aligned>() );
    EXPECT_TRUE( wasThere );
    EXPECT_EQ( places, ( std::vector<void*>{ former, m_store.GetComponent<Points>( ent ) } ) );
    EXPECT_EQ( m_store.GetComponent<Aligned>( ent )->value, 0.5 );
    const auto [points, label] = m_store.GetComponents<const Points, Label>( other );
    EXPECT_EQ( points->points, 2 );
    EXPECT_TRUE( label );
    EXPECT_FALSE( std::get<1>( m_store.GetComponents<Points, Label>( ent ) ) );
    EXPECT_EQ( m_store.SetSignature( ent, m_store.GetEntitySignature( ent ) ), ComponentMask() );
}

TEST_F( EcsTest, SurvivesListenersThatMeddle )
{
    const Entity ent = m_store.CreateEntityWith( Points(), Label() );
    m_store.GetRemovedCallbacks<Label>().Add(
        [&]( Entity removed, void* ) { m_store.RemoveComponent<Points>( removed ); } );
    EXPECT_FALSE( m_store.RemoveComponent<Label>( ent ) );
    EXPECT_EQ( m_reports.TakeAssertions(), Texts{ "GetEntitySignature( ent ) == currentSignature" } );
    EXPECT_EQ( m_store.GetEntitySignature( ent ), m_store.BuildComponentSignature<Label>() );

    // The entity goes all the same, and leaves nothing in a group.
    const Entity other = m_store.CreateEntityWith( Points(), Label() );
    EXPECT_TRUE( m_store.RemoveEntity( other ) );
    EXPECT_EQ( m_reports.TakeAssertions(), Texts{ "GetEntitySignature( ent ) == currentSignature" } );
    m_store.VisitStorageGroups( m_store.BuildComponentSignature<Label>(), {},
        [&]( DefaultEcsGroup& group )
        { group.ForEach<>( [&]( Entity left ) { EXPECT_EQ( left, ent ); } ); } );
}

TEST_F( EcsTest, NamesWhatIsVisitedWhileAnEntityGoes )
{
    m_store.CreateEntityWith( Points(), Label() );
    m_reports.TakeLines();
    m_store.Visit<Points>( [&]( Entity ent, Points& ) { m_store.RemoveEntity( ent ); } );
    EXPECT_THAT( m_reports.TakeLines(),
        testing::Contains( testing::HasSubstr( "visited: `Label` `Points`. Use the command buffer" ) ) );
    EXPECT_THAT( m_reports.TakeAssertions(), testing::Each( "m_sharedCounter == 0" ) );
}

TEST_F( EcsTest, LogsStaleHandles )
{
    const Entity ent = m_store.CreateEntityWith( Points() );
    m_store.RemoveEntity( ent );
    m_reports.TakeLines();
    m_store.GetComponent<Points>( Entity() );
    m_store.GetComponent<Points>( ent );
    EXPECT_EQ( m_reports.TakeLines(), Texts() );
    m_store.CreateEntityWithId( Entity( 0, 4 ) );
    m_store.GetComponent<Points>( ent );
    m_store.GetComponent<Points>( Entity( 1, 0 ) );
    EXPECT_EQ( m_reports.TakeLines(),
        ( Texts{ "WARNING: GetComponent called with entity=0, generation=0, but generation=4 was expected!",
            "WARNING: GetComponent called with entity index=1 is larger than entity info size=1" } ) );
}

/// A component that comes with others has moved by the time its maker gets it.
TEST_F( EcsTest, ListenersMayAddComponents )
{
    m_store.GetCreatedCallbacks<Points>().Add(
        [&]( Entity ent, void* ) { m_store.CreateComponent<Aligned>( ent ); } );
    m_store.GetCreatedCallbacks<Label>().Add(
        [&]( Entity ent, void* label ) { EXPECT_EQ( label, m_store.GetComponent<const Label>( ent ) ); } );
    const Entity ent = m_store.CreateEntity();
    const Points* const points = m_store.CreateComponent<Points>( ent );
    EXPECT_EQ( points, m_store.GetComponent<const Points>( ent ) );
    m_store.CreateEntityWith( Points(), Label() );
}

TEST_F( EcsTest, EntitiesShareValues )
{
    const auto name = []( std::uint32_t value ) {
        return SharedComponentHash{ GetTypeHash<Label>(), value };
    };
    const auto getText = [&]( SharedComponentHash hash )
    {
        const auto* const label = static_cast<const Label*>( m_store.GetSharedComponent( hash ) );
        return label ? label->text : UtfString();
    };
    const Label first{ "first" };
    const Label second{ "second" };
    const Entity one = m_store.CreateEntityWith( Points{ 1 } );
    const Entity two = m_store.CreateEntityWith( Points{ 2 } );
    m_store.SetSharedComponent( one, name( 1 ), &first );
    m_store.SetSharedComponent( two, name( 1 ), &second );
    EXPECT_EQ( getText( name( 1 ) ), "first" );
    EXPECT_EQ( GetPoints<Points>( {}, { name( 1 ) } ), ( std::vector{ 2, 1 } ) );
    m_store.SetSharedComponent( one, name( 2 ), &second );
    EXPECT_EQ( getText( name( 2 ) ), "second" );
    EXPECT_EQ( GetPoints<Points>( {}, { name( 1 ) } ), std::vector{ 2 } );
    EXPECT_EQ( GetPoints<Points>( {}, { name( 2 ) } ), std::vector{ 1 } );
    m_store.RemoveEntity( two );
    EXPECT_EQ( getText( name( 1 ) ), "" );

    // Without components of its own, too.
    const Entity bare = m_store.CreateEntity();
    m_store.SetSharedComponent( bare, name( 3 ), &first );
    m_store.CreateComponent<Points>( bare )->points = 3;
    EXPECT_EQ( GetPoints<Points>( {}, { name( 3 ) } ), std::vector{ 3 } );
    m_store.RemoveEntity( bare );
    EXPECT_EQ( getText( name( 3 ) ), "" );

    m_store.SetSharedComponent( one, name( 2 ), &second );
    m_store.SetSharedComponent( one, name( 4 ), nullptr );
    m_store.SetSharedComponent( bare, name( 4 ), &first );
    EXPECT_EQ( m_reports.TakeAssertions(),
        ( Texts{ "oldSharedComponentHash != sharedComponentHash", "sharedComponent", "entityInfo" } ) );
    EXPECT_EQ( getText( name( 2 ) ), "second" );
}

/// The names of the values mix to one number in both cases; the groups must not be taken for one.
TEST_F( EcsTest, TellsSharedValuesApart )
{
    const Points points;
    const Label label;
    const auto share = [&]( std::uint32_t pointsHash, std::uint32_t labelHash )
    {
        const Entity ent = m_store.CreateEntityWith( Tag() );
        m_store.SetSharedComponent( ent, { GetTypeHash<Points>(), pointsHash }, &points );
        m_store.SetSharedComponent( ent, { GetTypeHash<Label>(), labelHash }, &label );
    };
    share( 1, 2 );
    share( 2, 1 );
    int count = 0;
    m_store.VisitStorageGroups( m_store.BuildComponentSignature<Tag>(), {},
        [&]( DefaultEcsGroup& group ) { count += group.GetEntityCount(); },
        { SharedComponentHash{ GetTypeHash<Points>(), 1 } } );
    EXPECT_EQ( count, 1 );

    SharedComponentHashes both{ { GetTypeHash<Points>(), 2 }, { GetTypeHash<Label>(), 1 } };
    for ( int order = 0; order < 2; ++order, std::swap( both[0], both[1] ) )
    {
        count = 0;
        m_store.VisitStorageGroups(
            m_store.BuildComponentSignature<Tag>(), {},
            [&]( DefaultEcsGroup& group ) { count += group.GetEntityCount(); }, both );
        EXPECT_EQ( count, 1 );
    }
}

} // namespace
} // namespace Vorl
