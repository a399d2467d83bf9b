#include <set>

#include <gtest/gtest.h>

#include <vorl/base/Vector.h>
#include <vorl/math/Random.h>

using namespace Vorl;

namespace
{

constexpr const char* cMultiplier = "47026247687942121848144207491837523525";

} // namespace

TEST( Random, DrawsTheSameSequenceEverywhere )
{
    // One step from the state 3 gives the output 0x0D7E88E82CD648A0.
    Random random( 0 );
    EXPECT_EQ( random.GetState(), UtfString( cMultiplier ) + " 0 3" );
    EXPECT_EQ( random.GetInt( std::numeric_limits<int>::min(), std::numeric_limits<int>::max() ),
        int( 0x2CD648A0u + 0x80000000u ) );
    EXPECT_EQ( random.GetState(), UtfString( cMultiplier ) + " 0 141078743063826365544432622475512570575" );
    EXPECT_EQ( Random( 3 ).GetInt( 10, 15 ), 10 + int( 0x0D7E88E82CD648A0u % 6 ) );
    EXPECT_FLOAT_EQ( Random( 3 ).GetFloat( -1, 3 ), -1 + 4 * ( 0x0D7E88E82CD648A0u / 0x1p64 ) );
}

TEST( Random, StaysInItsRange )
{
    Random random( 42 );
    std::set<int> numbers;
    for ( int i = 0; i < 200; ++i )
    {
        numbers.insert( random.GetInt( -2, 2 ) );
        const float number = random.GetFloat( 5, 6 );
        EXPECT_TRUE( number >= 5 && number <= 6 ) << number;
    }
    EXPECT_EQ( numbers, ( std::set{ -2, -1, 0, 1, 2 } ) );

    const UtfString before = random.GetState();
    EXPECT_EQ( random.GetInt( 5, 5 ), 5 );
    EXPECT_EQ( random.GetState(), before ) << "where there is no choice nothing is drawn";
}

TEST( Random, GoesOnFromAState )
{
    Random first( 1 );
    first.GetFloat( 0, 1 );
    Random second( 2 );
    EXPECT_TRUE( second.SetState( first.GetState() ) );
    EXPECT_EQ( first.GetInt( 0, 1'000'000 ), second.GetInt( 0, 1'000'000 ) );

    const UtfString before = second.GetState();
    for ( const UtfString& text : { UtfString(), UtfString( "5 0 7" ), UtfString( cMultiplier ) + " 1 7",
              UtfString( cMultiplier ) + " 0" } )
        EXPECT_FALSE( second.SetState( text ) ) << text;
    EXPECT_EQ( second.GetState(), before );
}
