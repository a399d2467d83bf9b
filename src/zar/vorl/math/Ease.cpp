#include <vorl/math/Ease.h>

#include <cmath>

namespace Vorl::Math
{

namespace
{

template<int Exponent>
float Power( float x )
{
    if constexpr ( Exponent == 1 )
        return x;
    else
        return x * Power<Exponent - 1>( x );
}

/// A time that rounding has put just outside 0 to 1 has its root as well.
float Root( float x )
{
    return std::sqrt( x > 0 ? x : 0 );
}

} // namespace

float Ease( float t, Interpolation curve )
{
    constexpr float pi = 3.1415927f;
    const float left = t - 1;
    const bool firstHalf = t < 0.5f;
    switch ( curve )
    {
        using enum Interpolation;
    case EaseInSine:
        return std::sin( 1.5707963f * t );
    case EaseOutSine:
        return std::sin( 1.5707963f * left ) + 1;
    case EaseInOutSine:
        return ( std::sin( 3.1415925f * ( t - 0.5f ) ) + 1 ) * 0.5f;
    case EaseInQuad:
        return t * t;
    case EaseOutQuad:
        return t * ( 2 - t );
    case EaseInOutQuad:
        return firstHalf ? 2 * t * t : ( 4 - 2 * t ) * t - 1;
    case EaseInCubic:
        return Power<3>( t );
    case EaseOutCubic:
        return 1 - Power<3>( 1 - t );
    case EaseInOutCubic:
        return firstHalf ? 4 * Power<3>( t ) : 1 - Power<3>( 2 - 2 * t ) * 0.5f;
    case EaseInQuart:
        return Power<4>( t );
    case EaseOutQuart:
        return 1 - Power<4>( 1 - t );
    case EaseInOutQuart:
        return firstHalf ? 8 * Power<4>( t ) : 1 - Power<4>( 2 - 2 * t ) * 0.5f;
    case EaseInQuint:
        return Power<5>( t );
    case EaseOutQuint:
        return 1 - Power<5>( 1 - t );
    case EaseInOutQuint:
        return firstHalf ? 16 * Power<5>( t ) : 1 - Power<5>( 2 - 2 * t ) * 0.5f;
    case EaseInExpo:
        return ( std::exp2( 8 * t ) - 1 ) * ( 1.0f / 255 );
    case EaseOutExpo:
        return 1 - std::exp2( -8 * t );
    case EaseInOutExpo:
        return firstHalf ? ( std::exp2( 16 * t ) - 1 ) * ( 1.0f / 510 )
                         : 1 - std::exp2( -16 * ( t - 0.5f ) ) * 0.5f;
    case EaseInCirc:
        return 1 - Root( 1 - t );
    case EaseOutCirc:
        return Root( t );
    case EaseInOutCirc:
        return firstHalf ? ( 1 - std::sqrt( 1 - 2 * t ) ) * 0.5f : ( std::sqrt( 2 * t - 1 ) + 1 ) * 0.5f;
    case EaseInBack:
        return t * t * ( 2.70158f * t - 1.70158f );
    case EaseOutBack:
        return 1 + 2.70158f * Power<3>( left ) + 1.70158f * left * left;
    case EaseInOutBack:
        return firstHalf ? 2 * t * t * ( 7 * t - 2.5f )
                         : 4 * left * left * ( 1.7974547f * ( 2 * left ) + 1.2974547f ) + 1;
    case EaseInElastic:
        return Power<4>( t ) * std::sin( 4.5f * pi * t );
    case EaseOutElastic:
        return 1 - std::cos( 4.5f * pi * t ) * Power<4>( left );
    case EaseInOutElastic:
        return t < 0.45f   ? 8 * Power<4>( t ) * std::sin( 9 * pi * t )
               : t < 0.55f ? 0.75f * std::sin( 4 * pi * t ) + 0.5f
                           : 1 - 8 * Power<4>( left ) * std::sin( 9 * pi * t );
    case EaseInBounce:
        return std::abs( std::sin( 3.5f * pi * t ) ) * std::exp2( 6 * left );
    case EaseOutBounce:
        return 1 - std::abs( std::cos( 3.5f * pi * t ) ) * std::exp2( -6 * t );
    case EaseInOutBounce:
        return firstHalf ? 8 * std::exp2( 8 * left ) * std::abs( std::sin( 7 * pi * t ) )
                         : 1 - 8 * std::exp2( -8 * t ) * std::abs( std::sin( 7 * pi * t ) );
    default:
        return t;
    }
}

} // namespace Vorl::Math
