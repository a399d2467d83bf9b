#pragma once

#include <bit>
#include <vector>

#include <platform/physx/PxMath.h>

namespace Vorl
{

/// Remembers where on the ground something was, in squares of a metre. Some that lie far apart share a mark, so that it
/// may take a place for marked that is not, but never the other way round.
class GroundMarks
{
public:
    /// Forgets everything. With so many places it still errs only now and then.
    void Reset( std::size_t placeCount )
    {
        m_marks.assign( std::bit_ceil( placeCount * cMarksPerPlace + 1 ), false );
        m_isFull = false;
    }

    void Set( const physx::PxBounds3& place )
    {
        m_isFull |= !Visit( place,
            [&]( std::size_t square )
            {
                m_marks[square] = true;
                return false;
            } );
    }

    bool Has( const physx::PxBounds3& place ) const
    {
        bool isFound = m_isFull;
        return !Visit( place, [&]( std::size_t square ) { return isFound |= m_marks[square]; } ) || isFound;
    }

private:
    static constexpr std::size_t cMarksPerPlace = 1024;
    static constexpr float cMostSquares = 256;

    /// Until the function answers true. False if the place is too large.
    bool Visit( const physx::PxBounds3& place, const auto& function ) const
    {
        const physx::PxVec3 size = place.maximum - place.minimum;
        const float reach = place.minimum.abs().maximum( place.maximum.abs() ).maxElement();
        if ( !( ( size.x + 2 ) * ( size.z + 2 ) <= cMostSquares && reach <= physx::PxMaxExtent ) )
            return false;
        for ( int x = int( std::floor( place.minimum.x ) ); float( x ) <= place.maximum.x; ++x )
            for ( int z = int( std::floor( place.minimum.z ) ); float( z ) <= place.maximum.z; ++z )
                if ( function( ( std::size_t( x ) * 0x9E3779B1u + std::size_t( z ) * 0x85EBCA77u ) >> 8 &
                               ( m_marks.size() - 1 ) ) )
                    return true;
        return true;
    }

    std::vector<bool> m_marks;
    bool m_isFull = false;
};

} // namespace Vorl
