#pragma once

#include <bitset>

#include <vorl/base/IdString.h>
#include <vorl/data/Database.h>
#include <vorl/math/Random.h>
#include <vorl/math/Transform.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/TypeInstanceHolder.h>

/// One described object with a field of every kind that archives know.
namespace Vorl
{

struct Item : SelfAware<Item>
{
    int weight = 0;

    static void Describe( TypeBuilder<Item>& type ) { type.Field( "weight", &Item::weight ); }
};

struct Sword : SelfAware<Sword, Item>
{
    float length = 1;

    static void Describe( TypeBuilder<Sword>& type )
    {
        type.Base<Item>();
        type.Field( "length", &Sword::length );
    }
};

struct Relic : SelfAware<Relic, Item>
{
    virtual void Use() = 0;

    static void Describe( TypeBuilder<Relic>& type ) { type.Base<Item>(); }
};

enum class Mood : std::uint8_t
{
    Calm,
    Angry
};

inline void Describe( TypeBuilder<Mood>& type )
{
    type.ValuesUpTo<Mood::Angry>();
}

struct Colours
{
    Vector<int> palette;

    static void Describe( TypeBuilder<Colours>& type )
    {
        type.Field( "palette", &Colours::palette ).Flags( FF_INLINE );
    }
};

struct Hero
{
    UtfString name;
    IdString home;
    Mood mood = Mood::Calm;
    bool awake = false;
    double wealth = 0;
    std::uint64_t id = 0;
    Math::Transform place;
    std::bitset<8> scars;
    Vector<int> scores = { 1, 2 };
    Vector<SharedPtr<Item>> bag;
    UniquePtr<Item> weapon;
    SharedPtr<Colours> colours;
    SharedPtr<UtfString> motto;
    Map<UtfString, Vector<float>> skills;
    UnorderedSet<int> seen;
    Variant<int, UtfString> title;
    Colours skin;
    Vector<std::uint8_t> face;
    Database notes;
    Random luck{ 5 };
    TypeInstanceHolder secret;
    int health = 100;
    Hero* friendly = nullptr;

    static void Describe( TypeBuilder<Hero>& type )
    {
        type.Field( "name", &Hero::name );
        type.Field( "home", &Hero::home );
        type.Field( "mood", &Hero::mood );
        type.Field( "awake", &Hero::awake );
        type.Field( "wealth", &Hero::wealth );
        type.Field( "id", &Hero::id );
        type.Field( "place", &Hero::place );
        type.Field( "scars", &Hero::scars );
        type.Field( "scores", &Hero::scores );
        type.Field( "bag", &Hero::bag );
        type.Field( "weapon", &Hero::weapon );
        type.Field( "colours", &Hero::colours );
        type.Field( "motto", &Hero::motto );
        type.Field( "skills", &Hero::skills );
        type.Field( "seen", &Hero::seen );
        type.Field( "title", &Hero::title );
        type.Field( "skin", &Hero::skin );
        type.Field( "face", &Hero::face );
        type.Field( "notes", &Hero::notes );
        type.Field( "luck", &Hero::luck );
        type.Field( "secret", &Hero::secret );
        type.Field( "health", &Hero::health ).Flags( FF_RUN_TIME );
        type.Field( "friendly", &Hero::friendly );
    }
};

inline const bool s_heroFiled = FileTypes<Item, Sword, Relic, Mood, Colours, Hero>();

inline Hero MakeHero()
{
    Hero hero;
    hero.name = "Ada \xC3\xA9";
    hero.home = "valley";
    hero.mood = Mood::Angry;
    hero.awake = true;
    hero.wealth = 0.1;
    hero.id = 0xFFFFFFFFFFFFFFFF;
    hero.place.position = { 1, -2.5f, 1e-20f };
    hero.scars = 5;
    hero.scores = { 7, -8, 9 };
    hero.bag.emplace_back( MakeShared<Sword>() )->weight = 3;
    hero.bag.emplace_back();
    hero.bag.emplace_back( MakeShared<Item>() );
    hero.weapon = MakeUnique<Sword>();
    hero.colours = MakeShared<Colours>();
    hero.colours->palette = { 1 };
    hero.motto = MakeShared<UtfString>( "null" );
    hero.skills["run"] = { 0.5f, 0.1f };
    hero.skills["swim"];
    hero.seen = { 4 };
    hero.title.emplace<UtfString>( "Dr" );
    hero.skin.palette = { 10, 20 };
    hero.face = { 0, 255, 16 };
    hero.notes.Set( "height", 1.75f );
    hero.notes.Set( "door", Math::Vector3( 1, 2, 3 ) );
    hero.luck = Random( 99 );
    const int pin = 1234;
    hero.secret = TypeInstanceHolder( GetTypeHash<int>(), &pin );
    hero.health = 3;
    return hero;
}

} // namespace Vorl
