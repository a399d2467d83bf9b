#include <vorl/world/PartialOrder.h>

#include <algorithm>
#include <numeric>

namespace Vorl
{

PartialOrder::PartialOrder( int count )
    : m_count( count )
    , m_precedes( count * count, false )
{
    for ( int i = 0; i < count; ++i )
        m_precedes[i * count + i] = true;
}

bool PartialOrder::Require( int first, int second )
{
    if ( Precedes( second, first ) )
        return false;
    if ( Precedes( first, second ) )
        return true;
    for ( int before = 0; before < m_count; ++before )
        if ( Precedes( before, first ) && !Precedes( before, second ) )
            for ( int after = 0; after < m_count; ++after )
                m_precedes[before * m_count + after] |= Precedes( second, after );
    return true;
}

Vector<int> PartialOrder::Sort() const
{
    Vector<int> numbers( m_count );
    std::iota( numbers.begin(), numbers.end(), 0 );
    for ( auto rest = numbers.begin(); rest != numbers.end(); ++rest )
    {
        const auto isFree = [&]( int number )
        {
            return std::none_of( rest, numbers.end(),
                [&]( int other ) { return other != number && Precedes( other, number ); } );
        };
        const auto next = std::find_if( rest, numbers.end(), isFree );
        std::rotate( rest, next, next + 1 );
    }
    return numbers;
}

} // namespace Vorl
