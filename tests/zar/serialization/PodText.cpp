#include <vorl/serialization/PodText.h>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/reflection/TypeBuilder.h>

#include "Hero.h"

using namespace Vorl;

namespace
{

/// Whether a value's text is this one and leads back to it.
template<class T>
void ExpectText( const T& value, UtfStringView expected )
{
    const Type& type = *GetTypeRegistry().GetType<T>();
    UtfString text;
    EXPECT_TRUE( PodToText( text, type, &value ) ) << type.GetName();
    EXPECT_EQ( text, expected );
    T read{};
    EXPECT_TRUE( TextToPod( &read, type, text ) ) << type.GetName();
    EXPECT_EQ( read, value ) << type.GetName();
}

} // namespace

TEST( PodText, Values )
{
    ExpectText( true, "1" );
    ExpectText( 'x', "x" );
    ExpectText( '\0', "" );
    ExpectText( std::uint8_t( 200 ), "200" );
    ExpectText( std::int64_t( -1 ) << 63, "-9223372036854775808" );
    ExpectText( 16777217.0, "16777217" );
    ExpectText( 0.1f, "0.100000001" );
    ExpectText( std::numeric_limits<float>::infinity(), "inf" );
    ExpectText( UtfString( "a b" ), "a b" );
    ExpectText( WideString( u"\u00E9\xD800" ), "\xC3\xA9\xED\xA0\x80" );
    ExpectText( IdString( "door" ), "door" );
    ExpectText( Mood::Angry, "1" );
}

TEST( PodText, WhatHasNoText )
{
    ReportRecorder reports;
    Math::Vector3 vector( 1, 2, 3 );
    const Type& type = *GetTypeRegistry().GetType<Math::Vector3>();
    UtfString text = "old";
    EXPECT_FALSE( PodToText( text, type, &vector ) );
    EXPECT_FALSE( TextToPod( &vector, type, "1" ) );
    EXPECT_EQ( reports.TakeAssertions(),
        ( Texts{ "ERROR: unknown pod type: `Vector3`", "Unknown pod type: `Vector3`" } ) );
    EXPECT_EQ( text, "old" );

    int number = 5;
    EXPECT_FALSE( TextToPod( &number, *GetTypeRegistry().GetType<int>(), "x" ) );
    EXPECT_EQ( number, 5 );
}
