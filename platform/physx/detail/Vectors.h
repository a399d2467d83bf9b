#pragma once

#include "BoxFinder.h"

#include <cmath>
#include <cstring>

#include <LinearMath/btVector3.h>

namespace physx::detail
{

using Lanes = BoxFinder::Lanes;
using LaneMask = decltype( Lanes() < Lanes() );

inline Lanes Spread( float value )
{
    return Lanes{ value, value, value, value };
}

inline bool IsAny( const LaneMask& mask )
{
    return ( mask[0] | mask[1] | mask[2] | mask[3] ) != 0;
}

inline Lanes Sqrt( const Lanes& values )
{
    return Lanes{
        std::sqrt( values[0] ), std::sqrt( values[1] ), std::sqrt( values[2] ), std::sqrt( values[3] ) };
}

/// Four vectors side by side, one in each lane.
struct Vectors
{
    Lanes x{}, y{}, z{};

    Vectors operator+( const Vectors& other ) const { return { x + other.x, y + other.y, z + other.z }; }

    Vectors operator-( const Vectors& other ) const { return { x - other.x, y - other.y, z - other.z }; }

    Vectors operator*( const Lanes& factor ) const { return { x * factor, y * factor, z * factor }; }

    Vectors Multiply( const Vectors& other ) const { return { x * other.x, y * other.y, z * other.z }; }

    Lanes Dot( const Vectors& other ) const { return x * other.x + y * other.y + z * other.z; }

    Vectors Cross( const Vectors& other ) const
    {
        return { y * other.z - z * other.y, z * other.x - x * other.z, x * other.y - y * other.x };
    }
};

/// Four rows become four columns.
inline void Transpose( Lanes& a, Lanes& b, Lanes& c, Lanes& d )
{
    const Lanes lowAb = __builtin_shufflevector( a, b, 0, 4, 1, 5 ),
                highAb = __builtin_shufflevector( a, b, 2, 6, 3, 7 ),
                lowCd = __builtin_shufflevector( c, d, 0, 4, 1, 5 ),
                highCd = __builtin_shufflevector( c, d, 2, 6, 3, 7 );
    a = __builtin_shufflevector( lowAb, lowCd, 0, 1, 4, 5 );
    b = __builtin_shufflevector( lowAb, lowCd, 2, 3, 6, 7 );
    c = __builtin_shufflevector( highAb, highCd, 0, 1, 4, 5 );
    d = __builtin_shufflevector( highAb, highCd, 2, 3, 6, 7 );
}

/// The last lane may hold anything.
inline Lanes ToLanes( const btVector3& v )
{
    Lanes lanes;
    std::memcpy( &lanes, v.m_floats, sizeof( lanes ) );
    return lanes;
}

inline btVector3 FromLanes( const Lanes& v )
{
    return { v[0], v[1], v[2] };
}

/// Takes one vector for each lane.
inline Vectors Gather( const auto& get )
{
    Lanes a = ToLanes( get( 0 ) ), b = ToLanes( get( 1 ) ), c = ToLanes( get( 2 ) ), d = ToLanes( get( 3 ) );
    Transpose( a, b, c, d );
    return { a, b, c };
}

} // namespace physx::detail
