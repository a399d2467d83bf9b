#include <stdexcept>
#include <vector>

#include <gtest/gtest.h>

#include <vorl/base/ComponentMask.h>

using namespace Vorl;

TEST( ComponentMask, VisitsItsBitsFromTheLowest )
{
    ComponentMask mask;
    std::vector<int> ids;
    const auto visit = [&]( int id )
    {
        ids.push_back( id );
        mask = {};
    };
    ForEachSetBit( mask, visit );
    EXPECT_TRUE( ids.empty() );

    mask.Set( 255 ).Set( 7 ).Set( 64 ).Set( 63 ).Set( 0 ).Set( 0, false );
    EXPECT_EQ( mask.Count(), 4 );
    ForEachSetBit( mask, visit );
    EXPECT_EQ( ids, ( std::vector{ 7, 63, 64, 255 } ) ) << "the mask may change meanwhile";
}

TEST( ComponentMask, CombinesAsASet )
{
    const ComponentMask a = ComponentMask().Set( 3 ).Set( 100 );
    const ComponentMask b = ComponentMask().Set( 100 ).Set( 200 );
    EXPECT_EQ( a & b, ComponentMask().Set( 100 ) );
    EXPECT_EQ( a | b, ComponentMask().Set( 3 ).Set( 100 ).Set( 200 ) );
    EXPECT_TRUE( ( a | ~a ).IsAll() );
    EXPECT_TRUE( ( a & ~a ).IsEmpty() );
    EXPECT_TRUE( a.Test( 3 ) && !a.Test( 4 ) );
}

TEST( ComponentMask, RefusesAPositionOutside )
{
    ComponentMask mask;
    for ( const int position : { 256, -1 } )
        try
        {
            mask.Set( position );
            ADD_FAILURE() << position;
        }
        catch ( const std::out_of_range& error )
        {
            EXPECT_STREQ( error.what(), "invalid bitset position" );
        }
    EXPECT_TRUE( mask.IsEmpty() );
}
