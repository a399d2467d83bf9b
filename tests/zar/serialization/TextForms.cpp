#include <vorl/serialization/TextForms.h>

#include <cmath>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/base/StringFormat.h>
#include <vorl/serialization/TextSerializer.h>

using namespace Vorl;

namespace
{

using Mode = SerializationArchive::Mode;

/// The text that a serializer stores under "key".
template<class Value, class Serializer>
UtfString Write( Value value, Serializer serializer )
{
    PTree tree;
    TextSerializer archive( tree, Mode::Writing );
    EXPECT_TRUE( serializer( archive, value, "key" ) );
    return tree.GetValue( "key", "missing" );
}

template<class Value, class Serializer>
Value Read( UtfStringView text, Value value, Serializer serializer )
{
    PTree tree;
    tree.AddChild( "key", text );
    TextSerializer archive( tree );
    EXPECT_TRUE( serializer( archive, value, "key" ) );
    return value;
}

constexpr ValueNames cKinds{
    .rows = { { "normal", 0 }, { "camera", 1 } }, .otherName = "effect", .otherValue = 0 };
constexpr ValueNames cKindsOnly{ .rows = { { "normal", 0 }, { "camera", 1 } } };

} // namespace

TEST( TextForms, Vectors )
{
    ReportRecorder reports;
    const Math::Vector3 old( 7, 8, 9 );
    EXPECT_EQ( Write( Math::Vector3( 1, -0.5f, 0.1f ), SerializeVector3AsText ), "1.000 -0.500 0.100" );
    EXPECT_EQ( Write( Math::Vector3( 0.0125f, -0.00025f, 1e-9f ), SerializeVector3AsText ),
        "0.0125 -0.00025 0.000000001" );
    EXPECT_EQ( Read( "1 -2.5 3e1", old, SerializeVector3AsText ), Math::Vector3( 1, -2.5f, 30 ) );
    EXPECT_EQ( Read( "", old, SerializeVector3AsText ), old );
    EXPECT_TRUE( reports.TakeAssertions().empty() );
    for ( const char* text : { "1 2", "1 x 3", "," } )
    {
        EXPECT_EQ( Read( text, old, SerializeVector3AsText ), old );
        EXPECT_EQ( reports.TakeAssertions().size(), 1u );
    }
}

TEST( TextForms, Orientations )
{
    const Math::Quaternion none;
    EXPECT_EQ( Read( "", Math::Quaternion( 0, 1, 0, 0 ), SerializeEulerOrientation ), none );
    const Math::Quaternion aboutY = Read( "90 0 0", none, SerializeEulerOrientation );
    EXPECT_NEAR( aboutY.w, std::sqrt( 0.5f ), 1e-6f );
    EXPECT_NEAR( aboutY.y, std::sqrt( 0.5f ), 1e-6f );
    EXPECT_EQ( Write( aboutY, SerializeEulerOrientation ), "90.000 0.000 0.000" );

    // Every rotation comes back as itself, also where two angles turn about one axis.
    for ( int y = -180; y < 180; y += 15 )
        for ( int z = -90; z <= 90; z += 15 )
            for ( int x = -180; x < 180; x += 15 )
            {
                const UtfString text = StringFormat( "%d %d %d", y, z, x );
                const Math::Quaternion rotation = Read( text, none, SerializeEulerOrientation );
                const UtfString written = Write( rotation, SerializeEulerOrientation );
                const Math::Quaternion again = Read( written, none, SerializeEulerOrientation );
                ASSERT_GT( std::abs( Dot( rotation, again ) ), 0.99999f ) << text << " as " << written;
            }
}

TEST( TextForms, NamesOfNumbers )
{
    const struct
    {
        UtfString text;
        std::uint8_t read;
        std::uint8_t readNamedOnly;
    } cases[] = { { "normal", 0, 0 }, { "camera", 1, 1 }, { "Camera", 0, 9 }, { "", 0, 9 } };

    for ( const auto& [text, read, readNamedOnly] : cases )
    {
        EXPECT_EQ( Read( text, std::uint8_t( 9 ), ByName<cKinds>() ), read ) << text;
        EXPECT_EQ( Read( text, std::uint8_t( 9 ), ByName<cKindsOnly>() ), readNamedOnly ) << text;
    }
    EXPECT_EQ( Write( 1, ByName<cKinds>() ), "camera" );
    EXPECT_EQ( Write( 5, ByName<cKinds>() ), "effect" );
}

TEST( TextForms, Masks )
{
    const char* const names[] = { "red", "", "blue" };
    const auto maskOf = [&]( UtfStringView name ) -> std::uint64_t {
        return name == "red" ? 1 : name == "blue" ? 4 : 0;
    };
    EXPECT_EQ( MaskToText( 7, [&]( int bit ) { return names[bit]; } ), "red|blue" );
    EXPECT_EQ( TextToMask( "blue|green|red", maskOf ), 5u );
    EXPECT_EQ( TextToMask( "", maskOf ), 0u );
}

TEST( TextForms, StringLists )
{
    PTree tree;
    Vector<UtfString> list{ "b", "a", "b" };
    TextSerializer writer( tree, Mode::Writing );
    SerializeStringList( writer, list, "named" );
    SerializeStringList( writer, list, SerializationArchive::cInline );
    EXPECT_EQ( tree.GetChild( "named" ).begin()->first, "b" );
    EXPECT_TRUE( tree.HasChild( "a" ) );

    TextSerializer reader( tree );
    Vector<UtfString> read{ "old" };
    SerializeStringList( reader, read, "missing" );
    EXPECT_EQ( read, Vector<UtfString>{ "old" } );
    SerializeStringList( reader, read, "named" );
    EXPECT_EQ( read, list );
    SerializeStringList( reader, read, SerializationArchive::cInline );
    EXPECT_EQ( read, list );
}
