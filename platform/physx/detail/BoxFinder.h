#pragma once

#include "../PxMath.h"

#include <cstring>
#include <utility>

namespace physx::detail
{

/// Tells which boxes a line, or a box moved along it, meets. Searches in trees spend most of their time here, so it
/// looks at all axes at once.
class BoxFinder
{
public:
    /// Three axes, and a fourth lane that does not count.
    using Lanes = float __attribute__( ( vector_size( 16 ) ) );

    static Lanes ToLanes( const PxVec3& v ) { return Lanes{ v.x, v.y, v.z, 0 }; }

    BoxFinder( const PxVec3& origin, const PxVec3& direction, const PxVec3& extents = {} )
        : m_high( ToLanes( origin + extents ) )
        , m_low( ToLanes( origin - extents ) )
        , m_inverse{ Invert( direction.x ), Invert( direction.y ), Invert( direction.z ), 0 }
    {
    }

    /// Where it enters and leaves a box within so many lengths of its direction; the first is the greater if it
    /// passes by.
    std::pair<float, float> Clip( Lanes low, Lanes high, float length ) const
    {
        const Lanes a = ( low - m_high ) * m_inverse, b = ( high - m_low ) * m_inverse;
        const Lanes enter = a < b ? a : b, leave = a > b ? a : b;
        return { std::max( std::max( enter[0], enter[1] ), std::max( enter[2], 0.f ) ),
            std::min( std::min( leave[0], leave[1] ), std::min( leave[2], length ) ) };
    }

    bool Meets( Lanes low, Lanes high, float length ) const
    {
        const auto [enter, leave] = Clip( low, high, length );
        return enter <= leave;
    }

    bool Meets( const PxBounds3& box, float length ) const
    {
        // The minimum and one number more; one number more and the maximum.
        static_assert( sizeof( box ) == 6 * sizeof( float ) );
        Lanes low, high;
        std::memcpy( &low, &box, sizeof( low ) );
        std::memcpy( &high, reinterpret_cast<const char*>( &box ) + 2 * sizeof( float ), sizeof( high ) );
        return Meets( low, __builtin_shufflevector( high, high, 1, 2, 3, 0 ), length );
    }

private:
    /// Never infinite, which times 0 would be no number.
    static float Invert( float value ) { return std::abs( value ) > 1e-20f ? 1 / value : 1e20f; }

    Lanes m_high;
    Lanes m_low;
    Lanes m_inverse;
};

} // namespace physx::detail
