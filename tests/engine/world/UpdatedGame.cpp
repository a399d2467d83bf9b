#include <engine/world/SavedGame.h>

#include <cstdio>
#include <fstream>

#include <gmock/gmock.h>

#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>
#include <support/TextForm.h>
#include <support/WholeFiles.h>
#include <vorl/data/PTreeWriterKvp.h>
#include <vorl/entity/LinearEcs.h>
#include <vorl/event/EntityEventBase.h>
#include <vorl/event/EntityEventQueueRegistry.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/TypeInstanceHolder.h>
#include <vorl/world/FileComponents.h>

// A game is saved by another process, which is its former version.

namespace Vorl
{
namespace
{

/// Set for the former version: the folder for what it saves.
constexpr char cFormer[] = "VORL_FORMER_GAME";

const bool s_isFormer = getenv( cFormer );

enum class Weapon
{
    Fist,
    Sword,
    Bow
};

void Describe( TypeBuilder<Weapon>& type )
{
    type.Value( "Fist", Weapon::Fist ).Value( "Bow", Weapon::Bow );
    type.Value( s_isFormer ? "Sword" : "Blade", Weapon::Sword );
}

struct Item
{
    Weapon weapon{};
    int power = 0;

    static void Describe( TypeBuilder<Item>& type )
    {
        type.Field( "weapon", &Item::weapon );
        type.Field( "power", &Item::power );
    }

    bool operator==( const Item& ) const = default;
};

struct Quest
{
    int id = 0;
    int stage = 9;

    static void Describe( TypeBuilder<Quest>& type )
    {
        type.Field( "id", &Quest::id );
        if ( !s_isFormer )
            type.Field( "stage", &Quest::stage );
    }
};

struct Animal : SelfAware<Animal>
{
    int legs = 4;

    static void Describe( TypeBuilder<Animal>& type ) { type.Field( "legs", &Animal::legs ); }
};

struct Dog : SelfAware<Dog, Animal>
{
    static void Describe( TypeBuilder<Dog>& type ) { type.Base<Animal>(); }
};

struct Puppy : SelfAware<Puppy, Dog>
{
    int weeks = 3;

    static void Describe( TypeBuilder<Puppy>& type )
    {
        type.Base<Dog>();
        if ( !s_isFormer )
            type.Field( "weeks", &Puppy::weeks );
    }
};

struct Cat : SelfAware<Cat, Animal>
{
    static void Describe( TypeBuilder<Cat>& type ) { type.Base<Animal>(); }
};

struct Rider
{
    SharedPtr<Animal> animal;
    int gold = 0;

    static void Describe( TypeBuilder<Rider>& type )
    {
        type.Field( "animal", &Rider::animal );
        type.Field( "gold", &Rider::gold );
    }
};

struct BirthEvent : EntityEventBase
{
    SharedPtr<Animal> animal;
    TypeInstanceHolder gift;

    static void Describe( TypeBuilder<BirthEvent>& type )
    {
        type.Base<EntityEventBase>();
        type.Field( "animal", &BirthEvent::animal );
        type.Field( "gift", &BirthEvent::gift );
    }
};

const bool s_filed = FileTypes<Weapon, Item, Quest, Animal, Dog, Puppy, BirthEvent>() &&
                     FileEvents<BirthEvent>() && FileComponents<Rider>() &&
                     ( !s_isFormer || FileTypes<Cat>() );

/// A system that keeps a value between two others.
template<class T>
struct Keeper : System
{
    explicit Keeper( const char* name )
        : name( name )
    {
    }

    const char* GetName() const override { return name; }

    void Load( SerializationArchive& archive ) override { Serialize( archive ); }

    void Save( SerializationArchive& archive ) override { Serialize( archive ); }

    void Serialize( SerializationArchive& archive )
    {
        archive.Serialize( "before", hasBefore );
        archive.Serialize( "value", value );
        archive.Serialize( "behind", hasBehind );
    }

    bool HasOthers() const { return hasBefore && hasBehind; }

    const char* name;
    bool hasBefore = s_isFormer;
    T value{};
    bool hasBehind = s_isFormer;
};

struct Game
{
    template<class T>
    Keeper<T>& Keep( const char* name )
    {
        return world.AddSystem<Keeper<T>>( name );
    }

    World world;
    Keeper<Vector<Item>>& pack = Keep<Vector<Item>>( "pack" );
    Keeper<Vector<Weapon>>& weapons = Keep<Vector<Weapon>>( "weapons" );
    Keeper<Map<Weapon, int>>& skills = Keep<Map<Weapon, int>>( "skills" );
    Keeper<Vector<Quest>>& quests = Keep<Vector<Quest>>( "quests" );
    Keeper<UniquePtr<Animal>>& pet = Keep<UniquePtr<Animal>>( "pet" );
    Keeper<Vector<SharedPtr<Animal>>>& herd = Keep<Vector<SharedPtr<Animal>>>( "herd" );
    Keeper<Vector<LinearEcs>>& bands = Keep<Vector<LinearEcs>>( "bands" );
    Keeper<TypeInstanceHolder>& anything = Keep<TypeInstanceHolder>( "anything" );
};

void SaveFormerGame( const std::string& folder )
{
    Game game;
    game.pack.value = { { Weapon::Sword, 5 }, { Weapon::Bow, 6 } };
    game.weapons.value = { Weapon::Sword, Weapon::Bow, Weapon::Sword, Weapon::Sword, Weapon::Fist };
    game.skills.value = { { Weapon::Fist, 1 }, { Weapon::Sword, 2 }, { Weapon::Bow, 3 } };
    game.quests.value = { { 1 }, { 2 } };
    game.pet.value = MakeUnique<Puppy>();
    game.herd.value = { MakeShared<Dog>(), MakeShared<Cat>(), MakeShared<Dog>() };
    game.anything.value = TypeInstanceHolder( CreateObject( *GetTypeRegistry().GetType<Deque<Dog>>() ) );
    game.world.AddComponent( game.world.CreateEntity(), Rider{ MakeShared<Cat>(), 7 } );
    const TypeInstanceHolder money( CreateObject( *GetTypeRegistry().GetType<int>() ) );
    for ( const SharedPtr<Animal>& animal : game.herd.value )
    {
        game.world.GetEventBus().m_systemBus.Send( BirthEvent{ {}, animal, money } );
        LinearEcs& band = game.bands.value.emplace_back();
        band.RegisterComponent<Rider>();
        *band.CreateComponent<Rider>( band.CreateEntity() ) = { animal, 7 };
    }
    game.world.GetEventBus().m_systemBus.Send( BirthEvent{ {}, {}, game.anything.value } );
    for ( const bool isText : { false, true } )
    {
        SavedGame saved{ isText };
        EXPECT_TRUE( saved.Save( game.world ) );
        if ( isText )
            PTreeWriterKvp( saved.tree ).Write( saved.stream );
        std::ofstream( folder + std::to_string( isText ) )
            .write( saved.stream.GetData(), saved.stream.GetSize() );
    }
}

class UpdatedGame : public testing::TestWithParam<bool>
{
};

TEST_P( UpdatedGame, KeepsWhatHasNotChanged )
{
    ReportRecorder reports;
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    if ( s_isFormer )
        return SaveFormerGame( getenv( cFormer ) );

    const TemporaryFolder folder;
    const std::string command = std::string( cFormer ) + "='" + folder / "" + "' '" +
                                std::filesystem::read_symlink( "/proc/self/exe" ).string() +
                                "' --gtest_filter='*/UpdatedGame.*' >'" + folder / "output" + "' 2>&1";
    ASSERT_EQ( std::system( command.c_str() ), 0 ) << ReadWholeFile( folder / "output" );
    const bool isText = GetParam();
    const std::string file = ReadWholeFile( folder / std::to_string( isText ) );
    SavedGame saved{ isText };
    if ( isText )
        saved.tree = ParseKvp( file );
    else
        saved.stream.Write( file.data(), std::int64_t( file.size() ) );

    using testing::HasSubstr;
    Game game;
    EXPECT_FALSE( saved.Load( game.world ) );
    const Texts lines = reports.TakeLines();
    for ( const std::string& line : lines )
        EXPECT_EQ( line.find( "is lost" ) != line.npos, line.find( "`Cat`" ) != line.npos ) << line;
    for ( const char* const system : { "pack", "weapons", "skills", "herd", "bands", "anything" } )
        EXPECT_THAT( lines, Contains( HasSubstr( std::string( "that `" ) + system + "` has saved" ) ) );

    const auto countLegs = []( const auto& animals )
    {
        int legs = 0;
        for ( const auto& animal : animals )
            legs += animal->legs;
        return legs;
    };
    EXPECT_EQ( countLegs( game.herd.value ), 8 );
    EXPECT_TRUE( game.herd.HasOthers() );
    EXPECT_FALSE( game.anything.value.Get().type );
    EXPECT_TRUE( game.anything.HasOthers() );
    int riders = 0;
    game.world.Visit<Rider>(
        [&]( Entity, Rider& rider )
        {
            ++riders;
            EXPECT_FALSE( rider.animal );
            EXPECT_EQ( rider.gold, 7 );
        } );
    EXPECT_EQ( riders, 1 );
    EXPECT_TRUE( game.bands.HasOthers() );
    EXPECT_EQ( game.bands.value.size(), 3 );
    for ( LinearEcs& band : game.bands.value )
    {
        Vector<Entity> members;
        band.CollectLiveEntities( members );
        ASSERT_EQ( members.size(), 1 );
        EXPECT_EQ( band.GetComponent<Rider>( members[0] )->gold, 7 );
    }
    int births = 0; // only those that are whole
    game.world.GetEventBus().m_systemBus.VisitEvents( [&]( TypeHash type, const auto&, const void*, float )
        { births += type == GetTypeHash<BirthEvent>(); } );
    EXPECT_EQ( births, 2 );

    const Texts faults = reports.TakeAssertions();
    for ( const char* const fault : { "Can not find amorphic type: `Cat`", "no type for a value" } )
        EXPECT_THAT( faults, Contains( HasSubstr( fault ) ) );
    if ( isText )
    {
        EXPECT_EQ( game.pack.value, ( Vector<Item>{ { Weapon::Fist, 5 }, { Weapon::Bow, 6 } } ) );
        EXPECT_EQ( game.weapons.value, ( Vector<Weapon>{ Weapon::Bow, Weapon::Fist } ) );
        EXPECT_EQ( game.skills.value, ( Map<Weapon, int>{ { Weapon::Fist, 1 }, { Weapon::Bow, 3 } } ) );
        EXPECT_EQ( game.quests.value.size(), 2u );
        EXPECT_TRUE( game.pet.value );
        EXPECT_TRUE( game.pack.HasOthers() && game.weapons.HasOthers() && game.skills.HasOthers() );
        EXPECT_THAT( faults, Contains( HasSubstr( "`Sword` is no Weapon" ) ).Times( 3 ) );
    }
    else
    {
        EXPECT_TRUE( game.pack.value.empty() && game.quests.value.empty() && !game.pet.value );
        for ( const char* const fault :
            { "the values of `Weapon`", "the fields of `Quest`", "the fields of `Puppy`" } )
            EXPECT_THAT( faults, Contains( HasSubstr( fault ) ).Times( 1 ) );
    }
}

INSTANTIATE_TEST_SUITE_P( AsBytesAndText, UpdatedGame, testing::Bool() );

} // namespace
} // namespace Vorl
