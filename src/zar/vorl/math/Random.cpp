#include <vorl/math/Random.h>

#include <ctime>
#include <limits>

#include <vorl/base/StringStream.h>

namespace Vorl
{

Random& Random::Instance()
{
    static thread_local Random instance;
    return instance;
}

Random::Random()
    : Random( std::uint64_t( std::time( nullptr ) ) )
{
}

int Random::GetInt( int min, int max )
{
    const std::uint32_t count = std::uint32_t( max ) - std::uint32_t( min ) + 1;
    if ( count == 0 )
        return int( std::uint32_t( min ) + std::uint32_t( ( *this )() ) );
    if ( count == 1 )
        return min;
    // The outputs that no longer fill a whole round of the range would favour its low numbers.
    constexpr std::uint64_t last = std::numeric_limits<std::uint64_t>::max();
    const bool even = last % count == count - 1;
    std::uint64_t output;
    do
        output = ( *this )();
    while ( !even && output / count >= last / count );
    return int( std::uint32_t( min ) + std::uint32_t( output % count ) );
}

float Random::GetFloat( float min, float max )
{
    return float( ( *this )() ) / 0x1p64f * ( max - min ) + min;
}

UtfString Random::GetState() const
{
    using pcg_extras::operator<<;
    StringStream stream;
    stream << multiplier() << ' ' << increment() << ' ' << state_;
    return stream.GetText();
}

bool Random::SetState( UtfStringView text )
{
    using pcg_extras::operator>>;
    StringStream stream;
    stream << text << ' '; // without something behind it the last number counts as broken off
    state_type factor, summand, state;
    if ( !( stream >> factor >> summand >> state ) || factor != multiplier() || summand != increment() )
        return false;
    state_ = state | 3; // as after any start; an even number would soon draw nothing but 0
    return true;
}

float RandomFloat( float min, float max )
{
    return Random::Instance().GetFloat( min, max );
}

} // namespace Vorl
