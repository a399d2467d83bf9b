#include <gtest/gtest.h>

#include <vorl/base/StlHash.h>
#include <vorl/base/StringHash.h>
#include <vorl/base/UtfString.h>

using namespace Vorl;

TEST( StringHash, MatchesTheHashesInFilesAndTables )
{
    for ( const auto& [text, hash] : { std::pair( "", 0x811C9DC5u ), { "Mesh", 0x07E055DCu },
              { "Random", 0x4115D182u }, { "Material", 0xCBD54F80u }, { "MaterialHolder", 0x1E5026BEu },
              // Bytes from 0x80 count as negative numbers: for these the standard hash is another one.
              { "\xC3\xA9", ( ( 0x811C9DC5u ^ 0xFFFFFFC3u ) * 16777619u ^ 0xFFFFFFA9u ) * 16777619u } } )
    {
        EXPECT_EQ( StringHash( text ).GetHash(), hash ) << text;
        EXPECT_EQ( StringHash( UtfString( text ) ).GetHash(), hash ) << text;
    }
    EXPECT_EQ( ComputeStringHash16( "" ), 7385 );
    EXPECT_TRUE( StringHash().IsEmpty() && StringHash( "" ).IsEmpty() );
    EXPECT_FALSE( StringHash( "a" ).IsEmpty() );
}

TEST( StlHash, IsTheSameForATextAndItsView )
{
    const StlHash<UtfString> hash;
    EXPECT_EQ( hash( UtfString( "key" ) ), hash( "key" ) );
    EXPECT_EQ( hash( "" ), MixHash( 0x811C9DC5 ) );
    EXPECT_NE( StlHash<int>()( 1 ) % 16, StlHash<int>()( 17 ) % 16 ) << "neighbours spread over the buckets";
}
