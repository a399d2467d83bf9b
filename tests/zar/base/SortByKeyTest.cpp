#include <random>

#include <gmock/gmock.h>

#include <vorl/base/SortByKey.h>

using namespace Vorl;

TEST( SortByKey, OrdersByAllBytesAndLeavesEqualOnesAsTheyAre )
{
    using Element = std::pair<std::uint64_t, int>;
    std::mt19937_64 random;
    Vector<Element> spare;
    for ( const int count : { 0, 1, 3000 } )
    {
        Vector<Element> elements;
        for ( int i = 0; i < count; ++i )
            elements.push_back( { ( random() % 40 ) * 0x0123'4567'89AB'CDEF, i } );
        Vector<Element> expected = elements;
        std::ranges::sort( std::span( expected.data(), expected.size() ) );
        SortByKey( elements, spare, []( const Element& element ) { return element.first; } );
        EXPECT_TRUE( elements == expected );
    }
}
