#include <engine/entity/EntityStoreTest.h>

#include <cstring>

#include <gmock/gmock.h>
#include <vorl/data/PTree.h>
#include <vorl/serialization/StoredForm.h>
#include <vorl/serialization/TextSerializer.h>

// Saving, loading and copying both forms of store.
namespace Vorl
{
namespace
{

/// Components go on naming entities that are dead, or have no components.
TYPED_TEST( EntityStore, CopiesAndLoadedOnesIssueTheSameHandles )
{
    TypeParam& store = this->m_store;
    const Entity bare = store.CreateEntity();
    Vector<Entity> dead;
    for ( int i = 0; i < 1100; ++i )
        dead.push_back( this->MakeEntity( i ) );
    for ( const Entity ent : dead )
        store.RemoveEntity( ent );
    MemoryStream stream = this->Save();

    TypeParam copy( store );
    TypeParam loaded;
    loaded.RemoveEntity( loaded.CreateEntity() );
    EXPECT_TRUE( this->Load( stream, loaded ) );
    TypeParam merged;
    merged.CreateEntityWithId( Entity( 500, 9 ) );
    EXPECT_TRUE( this->Load( stream, merged ) );
    EXPECT_TRUE( copy.IsAlive( bare ) && loaded.IsAlive( bare ) && merged.IsAlive( bare ) );
    EXPECT_EQ( loaded.GetEntityCount(), 1u );
    EXPECT_EQ( merged.GetEntityCount(), 2u );
    for ( int i = 0; i < 200; ++i )
    {
        const Entity next = store.CreateEntity();
        ASSERT_EQ( copy.CreateEntity(), next );
        ASSERT_EQ( loaded.CreateEntity(), next );
        ASSERT_EQ( std::ranges::count( dead, merged.CreateEntity() ), 0 );
    }
}

TYPED_TEST( EntityStore, LosesNoIndicesFromSaveToSave )
{
    MemoryStream stream = this->Save();
    for ( int round = 0; round < 5; ++round )
    {
        TypeParam store;
        ASSERT_TRUE( this->Load( stream, store ) );
        Vector<Entity> entities( 2000 );
        std::ranges::generate( entities, [&] { return store.CreateEntity(); } );
        EXPECT_LT( entities.back().GetIndex(), 3100u );
        store.template CreateComponent<Points>( entities.back() );
        entities.pop_back();
        for ( const Entity ent : entities )
            store.RemoveEntity( ent );
        stream = MemoryStream();
        BinarySerializer( stream, SerializationArchive::Mode::Writing ).SerializeValue( store );
    }
}

TYPED_TEST( EntityStore, RefusesComponentsWhoseFieldsWereOthers )
{
    const Entity ent = this->MakeEntity( 42 );
    MemoryStream stream = this->Save();
    const std::uint32_t form = HashStoredForm( *GetTypeRegistry().GetType<Points>() );
    char* const place = static_cast<char*>(
        memmem( stream.GetData(), std::size_t( stream.GetSize() ), &form, sizeof( form ) ) );
    ASSERT_TRUE( place );
    ++*place;
    TypeParam store;
    EXPECT_FALSE( this->Load( stream, store ) );
    EXPECT_FALSE( store.IsAlive( ent ) );
    EXPECT_THAT( this->m_reports.TakeAssertions(),
        testing::ElementsAre( testing::HasSubstr( "the fields of `Points`" ) ) );
}

TYPED_TEST( EntityStore, IssuesNoHandleAnewAfterALoad )
{
    MemoryStream stream = this->Save();
    TypeParam store;
    const Entity former = store.CreateEntity();
    store.RemoveEntity( former );
    ASSERT_TRUE( this->Load( stream, store ) );
    for ( int i = 0; i < 2000; ++i )
        EXPECT_NE( store.CreateEntity(), former );
}

TYPED_TEST( EntityStore, AnnouncesWhatIsLoadedWhenAllIsWhole )
{
    this->MakeEntity( 42 );
    const Entity last = this->MakeEntity( 43 );
    this->m_store.template CreateComponent<Tag>( last );
    MemoryStream stream;
    BinarySerializer writer( stream, SerializationArchive::Mode::Writing );
    this->m_store.Save( writer );

    TypeParam store;
    RegisterTestComponents( store );
    std::vector<int> heard;
    store.template GetCreatedCallbacks<Points>().Add(
        [&]( Entity, void* component ) { heard.push_back( static_cast<Points*>( component )->points ); } );
    stream.Seek( 0, SeekOrigin::Start );
    BinarySerializer reader( stream, SerializationArchive::Mode::Reading );
    EXPECT_TRUE( store.Load( reader, [&] { heard.push_back( store.GetEntitySignature( last ).Count() ); } ) );
    EXPECT_EQ( heard, ( std::vector{ 2, 42, 43 } ) );
}

/// Is never stored, and can be neither copied nor made without arguments.
struct Running
{
    explicit Running( int value )
        : state( std::make_unique<int>( value ) )
    {
    }

    static void Describe( TypeBuilder<Running>& type ) { type.Flags( TF_NO_LAYOUT_CHECK ); }

    std::unique_ptr<int> state;
};

struct Uncopyable
{
    static void Describe( TypeBuilder<Uncopyable>& ) {}

    std::unique_ptr<int> state;
};

const bool s_filed = FileTypes<Running, Uncopyable>();

TYPED_TEST( EntityStore, LeavesOutOfCopiesWhatItDoesNotSave )
{
    TypeParam& store = this->m_store;
    store.template RegisterComponent<Running>();
    store.template RegisterComponent<Uncopyable>();
    const Entity ent = this->MakeEntity( 5 );
    Running running( 1 );
    store.CreateComponentFrom( ent, store.template GetComponentId<Running>(), &running, true );
    store.template CreateComponent<Unsaved>( ent );

    TypeParam copy( store );
    TypeParam loaded;
    MemoryStream stream = this->Save();
    EXPECT_TRUE( this->Load( stream, loaded ) );
    for ( const TypeParam* other : { &copy, &loaded } )
    {
        EXPECT_EQ( other->GetEntitySignature( ent ), store.template BuildComponentSignature<Points>() );
        EXPECT_EQ(
            other->template GetComponentId<Uncopyable>(), store.template GetComponentId<Uncopyable>() );
    }
    EXPECT_EQ( this->m_reports.TakeAssertions(), Texts() );

    store.template CreateComponent<Uncopyable>( ent );
    ExpectEntities( TypeParam( store ), { { ent, { .points = 5 } } } );
    EXPECT_EQ( this->m_reports.TakeAssertions(),
        Texts{ "ERROR: component Uncopyable cannot be copied: the copy of the store lacks it" } );
}

TYPED_TEST( EntityStore, IsStoredAsText )
{
    const Entity ent = this->MakeEntity( 5 );
    this->m_store.template CreateComponent<Tag>( ent );
    this->m_store.template CreateComponent<Unsaved>( ent );
    PTree tree;
    TextSerializer( tree, SerializationArchive::Mode::Writing ).Serialize( "store", this->m_store );
    TypeParam loaded;
    EXPECT_TRUE( TextSerializer( tree ).Serialize( "store", loaded ) );
    ExpectEntities( loaded, { { ent, { .points = 5, .tag = true } } } );
    EXPECT_TRUE( loaded.template IsComponentRegistered<Unsaved>() );
    EXPECT_FALSE( loaded.template GetComponent<Unsaved>( ent ) );
}

/// The game has changed since: a value has another form now, or is gone.
TYPED_TEST( EntityStore, KeepsWhatCanBeReadOfAText )
{
    const Entity bad = this->MakeEntity( 5 ), bare = this->MakeEntity( 6 ), good = this->MakeEntity( 7 );
    this->m_store.template CreateComponent<Tag>( bad );
    PTree tree;
    TextSerializer writer( tree, SerializationArchive::Mode::Writing );
    this->m_store.Save( writer );
    std::vector<PTree::Children::iterator> points;
    for ( auto child = tree.begin(); child != tree.end(); ++child )
        if ( child->first == "Points" )
            points.push_back( child );
    ASSERT_EQ( points.size(), 3u );
    points[0]->second.GetChild( "points" ).SetValue( "many" );
    points[1]->first = "Scores";

    TypeParam loaded;
    TextSerializer reader( tree );
    EXPECT_FALSE( loaded.Load( reader ) );
    ExpectEntities( loaded,
        { { bad, { .points = 100, .tag = true } }, { bare, { .points = 100 } }, { good, { .points = 7 } } } );
    EXPECT_THAT( this->m_reports.TakeAssertions(),
        testing::ElementsAre(
            testing::HasSubstr( "points: `many` is no int" ), testing::HasSubstr( "no `Points`" ) ) );
}

/// A saved store is cut off, and its bytes changed, everywhere. Whatever comes of it, nothing is damaged.
TYPED_TEST( EntityStore, SurvivesBrokenFiles )
{
    for ( int i = 0; i < 3; ++i )
        this->m_store.template CreateComponent<Label>( this->MakeEntity( i ) );
    const MemoryStream saved = this->Save();
    const std::int64_t size = const_cast<MemoryStream&>( saved ).GetSize();
    const auto load = [&]( std::int64_t length, std::int64_t changed, char value )
    {
        MemoryStream stream;
        stream.Write( saved.GetData(), length );
        if ( changed >= 0 )
            stream.GetData()[changed] = value;
        TypeParam store;
        RegisterTestComponents( store );
        const Entity present = store.CreateEntityWithId( Entity( 100, 0 ) );
        store.template CreateComponent<Points>( present )->points = 77;
        const bool isLoaded = this->Load( stream, store );
        ExpectComponent( store, present, &Points::points, std::optional( 77 ) );
        Vector<Entity> entities;
        store.CollectLiveEntities( entities );
        EXPECT_TRUE( isLoaded || entities.size() == 1 );
        for ( const Entity ent : entities )
            EXPECT_TRUE( store.RemoveEntity( ent ) );
        return isLoaded;
    };
    EXPECT_TRUE( load( size, -1, 0 ) );
    for ( std::int64_t length = 0; length < size; ++length )
        EXPECT_FALSE( load( length, -1, 0 ) ) << length;
    for ( std::int64_t place = 0; place < size; ++place )
        for ( const char value : { '\0', '\x01', '\x7f', '\xff' } )
            load( size, place, value );
    this->m_reports.TakeAssertions();
}

/// Files that hold more than a store call it between their other values.
TYPED_TEST( EntityStore, StandsAmongOtherValues )
{
    const Entity ent = this->MakeEntity( 5 );
    MemoryStream stream;
    BinarySerializer writer( stream, SerializationArchive::Mode::Writing );
    int before = 1;
    int behind = 2;
    writer.Serialize( "before", before );
    EXPECT_TRUE( this->m_store.Save( writer ) );
    const std::int64_t end = stream.GetSize();
    writer.Serialize( "behind", behind );

    const auto load = [&]( std::int64_t length )
    {
        MemoryStream part;
        part.Write( stream.GetData(), length );
        part.Seek( 0, SeekOrigin::Start );
        BinarySerializer reader( part, SerializationArchive::Mode::Reading );
        reader.Serialize( "before", behind );
        TypeParam store;
        RegisterTestComponents( store );
        store.CreateEntityWithId( ent );
        store.template CreateComponent<Tag>( ent );
        const bool isLoaded = store.Load( reader );
        if ( isLoaded )
            reader.Serialize( "behind", behind );
        // An entity that was there gets what was saved of it, or keeps what it had.
        EXPECT_TRUE( store.template GetComponent<Tag>( ent ) );
        EXPECT_EQ( store.template GetComponent<Points>( ent ) != nullptr, isLoaded );
        return isLoaded;
    };
    EXPECT_TRUE( load( stream.GetSize() ) );
    EXPECT_EQ( behind, 2 );
    EXPECT_EQ( this->m_reports.TakeAssertions().size(), 1u ); // that the entity is there already
    EXPECT_FALSE( load( end - 1 ) );
    EXPECT_EQ( this->m_reports.TakeAssertions().size(), 1u ); // that the data ends
}

} // namespace
} // namespace Vorl
