#include <atomic>
#include <random>
#include <thread>

#include <gmock/gmock.h>

#include <engine/entity/EntityStoreTest.h>

// What both forms of store have in common.
namespace Vorl
{
namespace
{

TYPED_TEST( EntityStore, KeepsComponentsThroughAnyChanges )
{
    TypeParam& store = this->m_store;
    std::mt19937 random( 1 );
    const auto below = [&]( std::size_t limit ) { return std::size_t( random() ) % limit; };
    Model model;
    Vector<Entity> removed;
    for ( int round = 0; round < 30'000; ++round )
    {
        if ( model.empty() || below( 4 ) == 0 )
            model[store.CreateEntity()];
        const auto chosen = model.lower_bound( Entity( std::uint32_t( below( 5000 ) ) ) );
        if ( chosen == model.end() )
            continue;
        auto& [ent, expected] = *chosen;
        const int value = int( below( 1000 ) );
        const auto add = [&]<class Component>( auto Component::*member, auto& slot, auto newValue )
        {
            Component* const component = store.template CreateComponent<Component>( ent );
            EXPECT_EQ( component == nullptr, slot.has_value() );
            if ( component )
                slot = component->*member = newValue;
        };
        switch ( below( 7 ) )
        {
        case 0:
            add( &Points::points, expected.points, value );
            break;
        case 1:
            add( &Label::text, expected.label, UtfString( std::string( value, 'x' ) ) );
            break;
        case 2:
            add( &Aligned::value, expected.aligned, double( value ) );
            break;
        case 3:
            expected.tag = store.template CreateComponent<Tag>( ent ) || expected.tag;
            break;
        case 4:
            if constexpr ( std::is_same_v<TypeParam, Ecs> )
            {
                EXPECT_EQ( store.template RemoveComponent<Label>( ent ), expected.label.has_value() );
                expected.label.reset();
            }
            break;
        case 5:
            EXPECT_TRUE( store.RemoveEntity( ent ) );
            removed.push_back( ent );
            model.erase( chosen );
        }
    }
    ASSERT_GT( model.size(), 1000u );
    ExpectEntities( store, model );
    for ( const Entity ent : removed )
        EXPECT_FALSE( store.IsAlive( ent ) );

    // Copied and loaded stores have the same entities, and new ones do not get in their way.
    TypeParam copy( store );
    ExpectEntities( copy, model );
    MemoryStream stream = this->Save();
    TypeParam loaded;
    EXPECT_TRUE( this->Load( stream, loaded ) );
    ExpectEntities( loaded, model );
    for ( TypeParam* other : { &copy, &loaded } )
    {
        for ( int i = 0; i < 5000; ++i )
            other->CreateEntity();
        ExpectEntities( *other, model );
    }
    ExpectEntities( store, model );
}

TYPED_TEST( EntityStore, TellsWhoTakesThePlaceOfOneThatGoes )
{
    TypeParam& store = this->m_store;
    const Entity first = this->MakeEntity( 1 );
    const Entity last = this->MakeEntity( 2 );
    void* kept = store.template GetComponent<Points>( last );
    store.template RequireComponentManager<Points>().m_movedCallbacks.Add(
        [&]( Entity ent, void* from, void* to ) { kept = ent == last && from == kept ? to : nullptr; } );
    store.RemoveEntity( first );
    EXPECT_EQ( kept, store.template GetComponent<Points>( last ) );
}

/// Components change their places when others go, and when their entity gets more.
TYPED_TEST( EntityStore, DestroysWhatItConstructs )
{
    {
        TypeParam store( this->m_store );
        const Entity first = store.CreateEntity();
        for ( const Entity ent : { first, store.CreateEntity(), store.CreateEntity() } )
            store.template CreateComponent<Counted>( ent );
        store.RemoveEntity( first );
        EXPECT_EQ( Counted::s_count, 2 );
        for ( const Entity ent : { store.CreateEntity(), store.CreateEntity() } )
        {
            store.template CreateComponent<Counted>( ent );
            store.template CreateComponent<Label>( ent );
        }
        EXPECT_EQ( Counted::s_count, 4 );
    }
    EXPECT_EQ( Counted::s_count, 0 );
}

/// While an entity goes, or only a component, others of its kind do too.
TYPED_TEST( EntityStore, LetsComponentsOwnEntities )
{
    TypeParam& store = this->m_store;
    Vector<Entity> entities;
    for ( int i = 0; i < 8; ++i )
    {
        entities.push_back( this->MakeEntity( i ) );
        store.template CreateComponent<Label>( entities[i] );
        store.template CreateComponent<Owner>( entities[i] );
    }
    for ( const auto& [owner, owned] : { std::pair( 7, 0 ), std::pair( 0, 3 ), std::pair( 1, 6 ) } )
    {
        store.template GetComponent<Owner>( entities[owner] )->store = &store;
        store.template GetComponent<Owner>( entities[owner] )->owned = entities[owned];
    }
    store.RemoveEntity( entities[7] );
    if constexpr ( std::is_same_v<TypeParam, Ecs> )
        store.template RemoveComponent<Owner>( entities[1] );
    else
        store.RemoveEntity( entities[6] );
    const UtfString label = Label().text;
    Model model;
    for ( const int i : { 1, 2, 4, 5 } )
        model[entities[i]] = { .points = i, .label = label };
    ExpectEntities( store, model );
    EXPECT_EQ( store.GetEntityCount(), 4u );
}

/// Whoever catches that goes on with a whole store.
TYPED_TEST( EntityStore, TakesBackComponentsThatCannotBeMade )
{
    TypeParam& store = this->m_store;
    const Entity ent = this->MakeEntity( 5 );
    int calls = 0;
    const auto count = [&]( Entity, void* ) { ++calls; };
    store.template GetCreatedCallbacks<Fragile>().Add( count );
    store.template GetRemovedCallbacks<Fragile>().Add( count );
    Fragile::s_fails = true;
    EXPECT_THROW( store.template CreateComponent<Fragile>( ent ), std::runtime_error );
    Fragile::s_fails = false;
    EXPECT_EQ( calls, 0 );
    EXPECT_EQ( store.GetEntitySignature( ent ), store.template BuildComponentSignature<Points>() );
    ExpectEntities( store, { { ent, { .points = 5 } } } );
    EXPECT_TRUE( store.template CreateComponent<Fragile>( ent ) );
    EXPECT_TRUE( store.RemoveEntity( ent ) );
    EXPECT_EQ( calls, 2 );
}

/// Threads create entities and ask for those of others, whose records must not move meanwhile.
TYPED_TEST( EntityStore, CreatesEntitiesOnAllThreads )
{
    constexpr int cThreads = 4;
    constexpr int cEach = 5000;
    std::atomic<std::uint32_t> newest = 0;
    std::vector<std::jthread> threads;
    for ( int i = 0; i < cThreads; ++i )
        threads.emplace_back(
            [&]
            {
                for ( int count = 0; count < cEach; ++count )
                {
                    EXPECT_TRUE( this->m_store.IsAlive( Entity( newest ) ) || newest == 0 );
                    newest = this->m_store.CreateEntity().GetId();
                }
            } );
    threads.clear();
    EXPECT_EQ( this->m_store.CreateEntity().GetIndex(), std::uint32_t( cThreads * cEach ) );
}

TYPED_TEST( EntityStore, TellsOfEveryChange )
{
    TypeParam& store = this->m_store;
    std::vector<std::string> calls;
    const auto note = [&]( const char* what )
    {
        return [&calls, what]( Entity ent, void* component )
        {
            calls.push_back( what + std::to_string( ent.GetIndex() ) + ":" +
                             std::to_string( static_cast<Points*>( component )->points ) );
        };
    };
    store.template GetCreatedCallbacks<Points>().Add( note( "+" ) );
    store.template GetRemovedCallbacks<Points>().Add( note( "-" ) );
    const std::uint32_t former = store.template GetRemovedCallbacks<Points>().Add( note( "?" ) );
    EXPECT_TRUE( store.template GetRemovedCallbacks<Points>().Remove( former ) );
    EXPECT_FALSE( store.template GetRemovedCallbacks<Points>().Remove( former ) );
    const Entity first = this->MakeEntity( 1 );
    const Entity second = this->MakeEntity( 2 );
    EXPECT_FALSE( store.template CreateComponent<Points>( first ) );
    Points third{ 3 };
    const int id = store.template GetComponentId<Points>();
    const Entity last = store.CreateEntity();
    store.CreateComponentFrom( last, id, &third, false );
    EXPECT_TRUE( store.RemoveEntity( first ) );
    EXPECT_FALSE( store.RemoveEntity( first ) );
    {
        TypeParam copy( store ); // shares the listeners, and does not disturb them when it goes
        EXPECT_TRUE( copy.RemoveEntity( second ) );
    }
    EXPECT_TRUE( store.RemoveEntity( second ) );
    EXPECT_EQ( calls, ( Texts{ "+0:100", "+1:100", "+2:3", "-0:1", "+1:2", "+2:3", "-1:2", "-1:2" } ) );
}

/// What one listener does moves or removes the component that the next one hears of.
TYPED_TEST( EntityStore, ListenersMayChangeTheStoreForThoseBehindThem )
{
    TypeParam& store = this->m_store;
    Entity owner, owned;
    std::vector<int> heard;
    const auto note = [&]( Entity ent, void* component )
    {
        EXPECT_EQ( component, store.template GetComponent<const Points>( ent ) );
        heard.push_back( static_cast<const Points*>( component )->points );
    };
    auto& created = store.template GetCreatedCallbacks<Points>();
    created.Add( [&]( Entity ent, void* ) { store.template CreateComponent<Label>( ent ); } );
    created.Add( note );
    created.Add(
        [&]( Entity ent, void* )
        {
            if ( store.GetEntityCount() == 4 )
                store.RemoveEntity( ent );
        } );
    created.Add( note );
    auto& removed = store.template GetRemovedCallbacks<Points>();
    removed.Add(
        [&]( Entity ent, void* )
        {
            if ( ent == owner )
                store.RemoveEntity( owned );
        } );
    removed.Add( note );

    owned = this->MakeEntity( 1 );
    this->MakeEntity( 2 );
    owner = this->MakeEntity( 3 );
    EXPECT_FALSE( store.template CreateComponent<Points>( store.CreateEntity() ) );
    EXPECT_EQ( heard, ( std::vector{ 100, 100, 100, 100, 100, 100, 100, 100 } ) );
    heard.clear();
    store.RemoveEntity( owner );
    EXPECT_EQ( heard, ( std::vector{ 1, 3 } ) );
}

TYPED_TEST( EntityStore, ListenersMayLeaveWhileTheyAreCalled )
{
    auto& created = this->m_store.template GetCreatedCallbacks<Points>();
    std::string heard;
    std::uint32_t next = 0;
    const std::uint32_t once = created.Add(
        [&, name = std::string( "only the first component is heard by this one; " )]( Entity, void* )
        {
            EXPECT_TRUE( created.Remove( once ) );
            EXPECT_FALSE( created.Remove( once ) );
            created.Remove( next );
            heard += name;
        } );
    next = created.Add( [&]( Entity, void* ) { heard += "never; "; } );
    created.Add( [&]( Entity, void* ) { heard += "always; "; } );
    this->MakeEntity( 1 );
    this->MakeEntity( 2 );
    EXPECT_EQ( heard, "only the first component is heard by this one; always; always; " );
}

TYPED_TEST( EntityStore, RefusesWhatCannotBe )
{
    TypeParam& store = this->m_store;
    const Entity ent = this->MakeEntity( 5 );
    const Entity dead = this->MakeEntity( 6 );
    store.RemoveEntity( dead );

    struct Unknown
    {
    };

    this->m_reports.TakeLines();
    EXPECT_FALSE( store.CreateComponent( ent, store.template GetComponentId<Unknown>() ) );
    EXPECT_THAT( this->m_reports.TakeLines(),
        testing::Contains( testing::HasSubstr( "::Unknown` is no component here: file it with" ) ) );
    EXPECT_EQ( this->m_reports.TakeAssertions(), Texts{ "GetComponentManager( componentId )" } );
    EXPECT_FALSE( store.template CreateComponent<Points>( dead ) );
    EXPECT_EQ( this->m_reports.TakeAssertions(), Texts{ "IsAlive( ent )" } );
    EXPECT_FALSE( store.template CreateComponent<Points>( Entity() ) );
    EXPECT_EQ( this->m_reports.TakeAssertions(), ( Texts{ "ent.IsValid()", "IsAlive( ent )" } ) );
    store.template RegisterComponent<Huge>();
    EXPECT_FALSE( store.template CreateComponent<Huge>( ent ) );
    EXPECT_EQ( this->m_reports.TakeAssertions().size(), 1u );
    EXPECT_THROW( store.GetComponent( ent, 256 ), std::out_of_range );
    EXPECT_THROW( store.template GetCreatedCallbacks<Unknown>(), std::out_of_range );
    EXPECT_EQ( this->m_reports.TakeAssertions(), Texts{ "manager != nullptr" } );
    ExpectEntities( store, { { ent, { .points = 5 } } } );
}

TYPED_TEST( EntityStore, RegistersATypeOnce )
{
    TypeParam& store = this->m_store;
    const Entity ent = this->MakeEntity( 5 );
    const int id = store.template GetComponentId<Points>();
    store.RegisterComponent( GetTypeHash<Points>() );
    EXPECT_EQ( this->m_reports.TakeAssertions(), Texts{ "it == m_managerOrderVec.end()" } );
    EXPECT_EQ( store.template GetComponentId<Points>(), id );
    ExpectEntities( TypeParam( store ), { { ent, { .points = 5 } } } );
    store.RegisterComponent( ToTypeHash( "Nothing" ) );
    EXPECT_EQ( this->m_reports.TakeAssertions(), Texts{ "ERROR: invalid component type!" } );
    EXPECT_EQ( store.GetTypeHashOfComponentId( id ), GetTypeHash<Points>() );
    EXPECT_EQ( store.GetTypeHashOfComponentId( 200 ), TypeHash::None );
}

TYPED_TEST( EntityStore, TakesForeignHandles )
{
    TypeParam& store = this->m_store;
    const Entity old = this->MakeEntity( 5 );
    const Entity later( old.GetIndex(), 9 );
    store.CreateEntityWithId( later );
    EXPECT_EQ( this->m_reports.TakeAssertions().size(), 1u );
    EXPECT_FALSE( store.IsAlive( old ) );
    EXPECT_TRUE( store.IsAlive( later ) );
    EXPECT_TRUE( store.GetEntitySignature( later ).IsEmpty() ); // it does not inherit anything

    // What is skipped on the way to a high index does not live, and can be taken later.
    const Entity high( 3000, 1 );
    const Entity skipped( 2999, 0 );
    store.CreateEntityWithId( high );
    EXPECT_FALSE( store.IsAlive( skipped ) );
    store.CreateEntityWithId( skipped );
    EXPECT_TRUE( store.IsAlive( skipped ) );
    EXPECT_TRUE( store.RemoveEntity( skipped ) );
    store.CreateEntityWithId( Entity( 2999, 4 ) );
    store.CreateEntityWithId( Entity() );
    EXPECT_EQ( this->m_reports.TakeAssertions(), Texts{ "id.IsValid()" } );
}

} // namespace
} // namespace Vorl
