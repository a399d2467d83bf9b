#include <vorl/serialization/TextSerializer.h>

#include <algorithm>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <support/TextForm.h>
#include <support/Unfold.h>
#include <vorl/data/PTreeWriterKvp.h>
#include <vorl/io/MemoryStream.h>

#include <vorl/report/ReadingScope.h>

#include <vorl/math/Aabb.h>
#include <vorl/math/Aabb2.h>
#include <vorl/math/Matrix4.h>

#include "Hero.h"

using namespace Vorl;

namespace
{

struct Dial
{
    int level = 0;

    static void Describe( TypeBuilder<Dial>& type )
    {
        type.Field( "level", &Dial::level )
            .Attribute<EnumAttribute>( Vector<EnumEntry>{ { "low", 0 }, { "high", 1 } } );
    }
};

const bool s_filed = FileTypes<Dial>();

/// Key-value text on one line, ";" standing for the line breaks.
class TextSerializerTest : public testing::Test
{
protected:
    static void SetUpTestSuite() { GetTypeRegistrar().RunAll( GetTypeRegistry() ); }

    static PTree Parse( const std::string& text ) { return ParseKvp( Unfold( text ) ); }

    static std::string ToText( const PTree& tree )
    {
        MemoryStream stream;
        EXPECT_TRUE( PTreeWriterKvp( tree, false ).Write( stream ) );
        std::string text( stream.GetData(), std::size_t( stream.GetSize() ) );
        text.erase(
            std::ranges::unique( text, []( char a, char b ) { return a == '\n' && b == '\n'; } ).begin(),
            text.end() );
        std::ranges::replace( text, '\n', ';' );
        return text;
    }

    template<class T>
    static bool Read( const std::string& text, T& value )
    {
        const PTree tree = Parse( text );
        return TextSerializer( tree ).Serialize( "value", value );
    }

    template<class T>
    static std::string Write( T& value )
    {
        PTree tree;
        EXPECT_TRUE( TextSerializer( tree, TextSerializer::Mode::Writing ).Serialize( "value", value ) );
        return ToText( tree );
    }

    ReportRecorder m_reports;
};

} // namespace

TEST_F( TextSerializerTest, EveryKindOfFieldComesBack )
{
    Hero hero = MakeHero();
    const std::string text = Write( hero );
    Hero read;
    EXPECT_TRUE( Read( text, read ) );
    EXPECT_EQ( Write( read ), text );

    EXPECT_EQ( read.name, "Ada \xC3\xA9" );
    EXPECT_EQ( read.mood, Mood::Angry );
    EXPECT_EQ( read.wealth, 0.1 );
    EXPECT_EQ( read.place, hero.place );
    ASSERT_EQ( read.bag.size(), 3u );
    EXPECT_EQ( read.bag[0]->GetTypeHash(), GetTypeHash<Sword>() );
    EXPECT_EQ( read.bag[0]->weight, 3 );
    EXPECT_FALSE( read.bag[1] );
    EXPECT_EQ( *read.motto, "null" );
    EXPECT_EQ( std::get<UtfString>( read.title ), "Dr" );
    EXPECT_EQ( read.notes.Get<float>( "height" ), 1.75f );
    EXPECT_EQ( read.luck.GetInt( 0, 1 << 30 ), hero.luck.GetInt( 0, 1 << 30 ) );
    EXPECT_EQ( read.secret, hero.secret );
    EXPECT_EQ( read.health, 100 ) << "state of a running object is not stored";
}

/// Files hold these names and forms.
TEST_F( TextSerializerTest, FormOfValues )
{
    const auto expectForm = []( auto value, const std::string& text )
    {
        EXPECT_EQ( Write( value ), "value" + text );
        decltype( value ) read;
        EXPECT_TRUE( Read( "value" + text, read ) );
        EXPECT_EQ( Write( read ), "value" + text );
    };
    expectForm( 0.1f, " 0.100000001;" );
    expectForm( Mood::Angry, " Angry;" );
    expectForm( Mood( 7 ), " 7;" );
    expectForm( std::bitset<8>( 5 ), " 00000101;" );
    expectForm( Vector<std::uint8_t>{ 1, 255 }, " 01ff;" );
    expectForm( Vector<int>{ 1, 2 }, ";{;int 1;int 2;};" );
    expectForm( Math::Aabb{ { 1, 2, 3 }, { 1, 1, 1 } }, ";{;min;{;z 2;x 0;y 1;};max;{;z 4;x 2;y 3;};};" );
    expectForm( Math::Aabb2{ { 3, 4 }, { 1, 2 } }, ";{;min;{;x 3;y 4;};max;{;x 1;y 2;};};" );
    expectForm( Map<int, UtfString>{ { 1, "ab" } }, ";{;Pair_int_String;{;value ab;key 1;};};" );
    expectForm( Colours{ { 1 } }, ";{;int 1;};" );
    expectForm( Variant<int, UtfString>(), ";" );
    expectForm(
        std::pair<UtfString, PTree>( "ab", {} ), ";{;first ab;second;{;attributes;value;children;};};" );

    Vector<SharedPtr<Item>> items;
    items.emplace_back( MakeShared<Sword>() );
    items.emplace_back();
    expectForm( items, ";{;Sword;{;length 1;weight 0;};null;};" );

    Math::Matrix4 matrix;
    matrix.rows[2].y = 5;
    EXPECT_NE( Write( matrix ).find( "c1;{;z 5;x 0;y 0;w 0;}" ), std::string::npos ) << "columns, not rows";
}

TEST_F( TextSerializerTest, OnlyTheTypeHashZeroHasAName )
{
    for ( auto [hash, text] : { std::pair( TypeHash(), "INVALID" ), std::pair( TypeHash( 7 ), "7" ) } )
    {
        PTree written;
        EXPECT_TRUE( TextSerializer( written, TextSerializer::Mode::Writing ).Serialize( "type", hash ) );
        EXPECT_EQ( written.GetValue( "type", "" ), text );
        TypeHash read = TypeHash::None;
        EXPECT_TRUE( TextSerializer( written ).Serialize( "type", read ) );
        EXPECT_EQ( read, hash );
    }
}

TEST_F( TextSerializerTest, WhatIsMissingStaysAsItWas )
{
    Hero hero = MakeHero();
    const std::string text = Write( hero );
    EXPECT_TRUE( Read( "value;{;unknown 1;place 7;name Ada;}", hero ) );
    EXPECT_EQ( m_reports.TakeLines(), ( Texts{ "value.place: `7` means nothing to a `Transform`",
                                          "value: `unknown` means nothing to a `Hero`" } ) );
    hero.name = "Ada \xC3\xA9";
    EXPECT_EQ( Write( hero ), text );
    EXPECT_FALSE( Read( "other 1", hero ) );
    EXPECT_EQ( Write( hero ), text );
}

TEST_F( TextSerializerTest, FieldsStandInAnyOrder )
{
    Math::Vector3 read;
    EXPECT_TRUE( Read( "a 1;value;{;y 2;unknown;{;x 9;};x 1;y 7;z 3;}", read ) );
    EXPECT_EQ( read, Math::Vector3( 1, 2, 3 ) );

    Colours colours;
    EXPECT_TRUE( Read( "value;{;palette;{;int 4;};}", colours ) );
    EXPECT_EQ( colours.palette, Vector<int>{ 4 } ) << "an inline field may have an entry all the same";
}

TEST_F( TextSerializerTest, SlipsAreToldByPlaceAndWord )
{
    Map<Mood, int> moods;
    Math::Aabb box;
    Vector<StringHash> names;
    Vector<TypeHash> types;
    const ReadingScope scope( "file" );
    EXPECT_TRUE( Read(
        "value;{;Pair_Mood_int;{;key Angry;value 1;};Pair_Mood_int;{;key Angry;value 2,5;};}", moods ) );
    EXPECT_EQ( moods, ( Map<Mood, int>{ { Mood::Angry, 2 } } ) );
    EXPECT_TRUE( Read( "value;{;min;{;x 1;};mx;{;x 1;};}", box ) );
    EXPECT_EQ( m_reports.TakeLines(),
        ( Texts{ "`2,5` is read as 2", "value: of several entries `Angry` only the last one counts",
            "value: `mx` means nothing to a `Aabb`" } ) );

    Dial dial;
    EXPECT_TRUE( Read( "value;{;level 1;}", dial ) );
    EXPECT_TRUE( Read( "value;{;level 7;}", dial ) );
    EXPECT_EQ( m_reports.TakeLines(), Texts{ "value: `7` means nothing as `level`" } );

    EXPECT_TRUE( Read( "value;{;StringHash fire;StringHash;{;hash 7;};}", names ) );
    EXPECT_EQ( names, ( Vector<StringHash>{ "fire", StringHash( 7 ) } ) );
    EXPECT_TRUE( Read( "value;{;TypeHash Sword;TypeHash 7;}", types ) );
    EXPECT_EQ( types, ( Vector<TypeHash>{ GetTypeHash<Sword>(), TypeHash( 7 ) } ) );
    EXPECT_FALSE( Read( "value;{;TypeHash Sord;}", types ) );
    EXPECT_EQ( m_reports.TakeAssertions(), Texts{ "value.TypeHash[0]: `Sord` is no TypeHash" } );
}

TEST_F( TextSerializerTest, HoldersOfAnyTypeMayBeEmpty )
{
    Hero hero;
    const std::string text = Write( hero );
    EXPECT_EQ( m_reports.TakeAssertions(), Texts{ "holderType" } );
    Hero read = MakeHero();
    EXPECT_TRUE( Read( "value;{;secret;}", read ) );
    EXPECT_EQ( read.secret, MakeHero().secret ) << "nothing is said of it";
    EXPECT_TRUE( Read( text, read ) );
    EXPECT_EQ( read.secret, TypeInstanceHolder() );
}

/// A value that cannot be read is reported once, with its place, and changes nothing.
TEST_F( TextSerializerTest, UnreadableValues )
{
    const struct
    {
        const char* text;
        const char* report;
    } cases[] = {
        { "awake 2", "value.awake: `2` is no bool" },
        { "awake;{;at_noon 1;}", "value.awake: a block where a `bool` belongs" },
        { "id -1", "value.id: `-1` is no uint64" },
        { "mood Glad", "value.mood: `Glad` is no Mood" },
        { "mood 256", "value.mood: `256` is no Mood" },
        { "scars 0012", "value: `0012` under `scars` is no row of bits" },
        { "face 0g", "value.face: `0g` is no uchar" },
        { "scores;{;int 1;int x;}", "value.scores.int[1]: `x` is no int" },
        { "scores;{;int 1;float 2;}", "value.scores: `float` where a `int` belongs" },
        { "bag;{;Item;Sord;}", "value.bag: Can not find amorphic type: `Sord`" },
        { "bag;{;Vector3;}", "value.bag: a `Vector3` cannot be a `Item`" },
        { "weapon;{;Relic;}", "value.weapon: a `Relic` cannot be a `Item`" },
        { "weapon;{;Sword;{;length far;};}", "value.weapon.Sword.length: `far` is no float" },
        { "skills;{;Pair_String_Vector_float;{;key a;value;{;float x;};};}",
            "value.skills.Pair_String_Vector_float[0].value.float[0]: `x` is no float" },
        { "title;{;float 1;}", "value.title: a value of a type that does not fit" },
        { "secret;{;typehash 12;}", "value.secret: no type for a value has the hash 12" },
    };

    Hero hero = MakeHero();
    const std::string before = Write( hero );
    for ( const auto& [text, report] : cases )
    {
        EXPECT_FALSE( Read( std::string( "value;{;" ) + text + ";}", hero ) ) << text;
        EXPECT_EQ( m_reports.TakeAssertions(), Texts{ report } );
        EXPECT_EQ( Write( hero ), before ) << text;
    }
}

/// Each text is read like the one beside it, which lacks what cannot be read.
TEST_F( TextSerializerTest, SalvagingPassesOverNoMoreThanCannotBeRead )
{
    const std::pair<const char*, const char*> cases[] = {
        { "mood Glad;id 7;", "id 7;" },
        { "face 0g;scars 2;weapon;{;Relic;};awake 0;", "awake 0;" },
        { "title;{;float 1;};secret;{;typehash 12;};id 7;", "id 7;" },
        { "scores;{;int 1;float 2;int x;int 3;};", "scores;{;int 1;int 3;};" },
        { "seen;{;int x;int 5;};", "seen;{;int 5;};" },
        { "bag;{;Sord;Vector3;Relic;Sword;{;length far;weight 2;};null;};",
            "bag;{;Sword;{;weight 2;};null;};" },
        { "skills;{;Pair_String_Vector_float;{;value;{;float x;float 2;};key a;};};",
            "skills;{;Pair_String_Vector_float;{;value;{;float 2;};key a;};};" },
        { "notes;{;Floats;{;a x;b 2;};};", "notes;{;Floats;{;b 2;};};" },
    };
    for ( const auto& [broken, whole] : cases )
    {
        const PTree tree = Parse( std::string( "value;{;" ) + broken + "}" );
        TextSerializer reader( tree );
        const SalvageScope salvage( reader );
        Hero read = MakeHero(), expected = MakeHero();
        EXPECT_TRUE( reader.Serialize( "value", read ) );
        EXPECT_FALSE( salvage.IsWhole() );
        EXPECT_FALSE( m_reports.TakeAssertions().empty() );
        EXPECT_TRUE( Read( std::string( "value;{;" ) + whole + "}", expected ) );
        EXPECT_EQ( Write( read ), Write( expected ) ) << broken;
    }
}

TEST_F( TextSerializerTest, EndlessNestingIsRefused )
{
    PTree tree;
    PTree* node = &tree.AddChild( "value" );
    for ( int i = 0; i < 340; ++i )
        node = &node->AddChild( "children" ).AddChild( "Pair_StringPTree" ).AddChild( "second" );
    PTree read;
    EXPECT_FALSE( TextSerializer( tree ).Serialize( "value", read ) );
    const Texts reports = m_reports.TakeAssertions();
    ASSERT_EQ( reports.size(), 1u );
    EXPECT_TRUE( reports[0].ends_with( "too many values inside each other" ) );
    EXPECT_FALSE( read.HasChildren() );
}

TEST_F( TextSerializerTest, NamesWithZeroBytesDoNoHarm )
{
    PTree tree;
    PTree& floats = tree.AddChild( "value" ).AddChild( "Floats" );
    floats.AddChild( UtfStringView( "a\0b", 3 ), "1" );
    floats.AddChild( "a", "2" );
    Database read;
    EXPECT_TRUE( TextSerializer( tree ).Serialize( "value", read ) );
    EXPECT_EQ( read.Get<float>( "a" ), 2 );
}

/// Stores and event buses keep rows of unnamed values.
TEST_F( TextSerializerTest, ValuesOfOneNameAreReadInTheirOrder )
{
    PTree tree;
    TextSerializer writer( tree, TextSerializer::Mode::Writing );
    Math::Vector3 vector( 1, 2, 3 );
    for ( int i = 0; i < 3; ++i )
    {
        writer.SerializeValue( i );
        writer.SerializeValue( vector );
    }
    TextSerializer reader( tree );
    for ( int i = 0; i < 3; ++i )
    {
        int number = -1;
        EXPECT_TRUE( reader.SerializeValue( number ) );
        EXPECT_EQ( number, i );
        if ( i == 1 )
            reader.SkipValue();
        else
            EXPECT_TRUE( reader.SerializeValue( vector ) );
    }
    EXPECT_FALSE( reader.SerializeValue( vector ) );
}

TEST_F( TextSerializerTest, ChildrenCanBeWalkedByName )
{
    const PTree tree = Parse( "value;{;a 1;b 2;a 3;c 4;}" );
    TextSerializer reader( tree );
    ASSERT_TRUE( reader.BeginValue( "value" ) );
    int sum = 0;
    while ( const char* name = reader.NextChildName() )
    {
        int number = 0;
        const bool isWanted = *name == 'a';
        EXPECT_EQ( isWanted && reader.Serialize( name, number ), isWanted );
        sum = sum * 10 + number;
    }
    EXPECT_EQ( sum, 1030 );
    int passed = 0;
    EXPECT_TRUE( reader.Serialize( "c", passed ) );
    EXPECT_EQ( passed, 4 );
    reader.EndValue( "value" );
    EXPECT_FALSE( reader.BeginValue( "gone" ) );
    EXPECT_FALSE( reader.Serialize( "c", passed ) );
    reader.EndValue( "gone" );
}

/// What a serializer does with its parts: a failed one ends the whole value, except where it asks for an object.
TEST_F( TextSerializerTest, FailuresInsideSerializers )
{
    struct Probe
    {
        static bool Serialize( SerializationArchive& archive, void* reached, const char*, const Type& )
        {
            int number = 0;
            EXPECT_FALSE( archive.SerializeValue( number ) );
            EXPECT_TRUE( archive.Serialize( "good", number ) );
            archive.Serialize( "bad", number );
            *static_cast<bool*>( reached ) = true;
            return true;
        }
    };

    Type type( GetTypeRegistry(), cFactsOf<Probe>, std::source_location::current() );
    type.SetCustomSerializer( &Probe::Serialize );
    const PTree tree = Parse( "probe;{;int x;good 1;bad y;};after 5" );
    TextSerializer reader( tree );
    bool reached = false;
    EXPECT_FALSE( reader.SerializeNamedValue( type, "probe", &reached ) );
    EXPECT_FALSE( reached );
    EXPECT_EQ(
        m_reports.TakeAssertions(), ( Texts{ "probe.int: `x` is no int", "probe.bad: `y` is no int" } ) );
    int after = 0;
    EXPECT_TRUE( reader.Serialize( "after", after ) );
    EXPECT_EQ( after, 5 );
    EXPECT_EQ( reader.GetNestingDepth(), 0 );
}
