#include <stdexcept>

#include <gtest/gtest.h>
#include <support/ReportRecorder.h>

#include <vorl/base/Array.h>
#include <vorl/base/ArrayView.h>
#include <vorl/base/Map.h>
#include <vorl/base/SmallVector.h>
#include <vorl/base/UnorderedMap.h>
#include <vorl/base/UtfString.h>

using namespace Vorl;

TEST( Containers, ReportAnIndexOutOfRangeAndTouchNothing )
{
    ReportRecorder reports;
    const auto test = [&]( auto&& container, auto index, const char* report )
    {
        EXPECT_EQ( container[2], 7 );
        EXPECT_THROW( container[index], std::out_of_range );
        EXPECT_THROW( std::as_const( container )[index], std::out_of_range );
        EXPECT_EQ( reports.TakeAssertions(), ( Texts{ report, report } ) );
    };
    int elements[3] = { 5, 6, 7 };
    test( Vector<int>{ 5, 6, 7 }, 3, "ERROR: index=3 is out of bounds=3" );
    test( Vector<int>{ 5, 6, 7 }, -1, "ERROR: index=18446744073709551615 is out of bounds=3" );
    test( SmallVector<int, 2>{ 5, 6, 7 }, 3, "ERROR: index=3 is out of bounds=3" );
    test( ArrayView<int>( elements, 3 ), 3, "ERROR: index=3 is out of bounds=3" );
    test( Array<int, 3>{ { 5, 6, 7 } }, 3, "idx >= 0 && idx < ( int )N" );
    test( Array<int, 3>{ { 5, 6, 7 } }, -1, "idx >= 0 && idx < ( int )N" );
}

TEST( Vector, GivesItsFirstElementAway )
{
    ReportRecorder reports;
    Vector<UtfString> queue{ "first", "second" };
    EXPECT_EQ( queue.PopFront(), "first" );
    EXPECT_EQ( queue.PopFront(), "second" );
    EXPECT_THROW( queue.PopFront(), std::out_of_range );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "!base_t::empty()" } );
}

TEST( Vector, GrowsByThreeFifths )
{
    Vector<char> bytes( 100 );
    bytes.push_back( 1 );
    EXPECT_EQ( bytes.capacity(), 160u );
}

TEST( Maps, FindTextKeysByView )
{
    const auto test = []( auto map )
    {
        map["one"] = 1;
        map["\xC3\xA9"] = 2;
        ASSERT_NE( map.find( UtfStringView( "one more", 3 ) ), map.end() );
        EXPECT_EQ( map.find( "\xC3\xA9" )->second, 2 );
        EXPECT_EQ( map.find( "two" ), map.end() );
    };
    test( Map<UtfString, int>() );
    test( FlatMap<UtfString, int>() );
    UnorderedMap<UtfString, int> map{ { "one", 1 } };
    EXPECT_EQ( map.find( UtfString( "one" ) )->second, 1 );
    EXPECT_EQ( map.count( UtfString( "two" ) ), 0u );
}
