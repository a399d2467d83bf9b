#pragma once

#include <algorithm>
#include <cmath>

#include <contrib/particle_core/ParticleData.h>

namespace ParticleCore
{

/// Sorts things into buckets by the cell of a grid that they lie in, so that those near a point are found without
/// looking at all. Cells that are far apart may share a bucket.
template<class T>
class SpatialHashTable
{
public:
    /// What lies within the overlap of a cell counts in it too. Both sizes are at least 1.
    SpatialHashTable( std::uint32_t tableSize, std::uint16_t cellDimension, std::uint16_t cellOverlap )
        : m_buckets( std::max( tableSize, 1u ) )
        , m_cellsPerUnit( 1.0f / std::max<float>( cellDimension, 1 ) )
        , m_overlap( cellOverlap )
    {
    }

    std::uint32_t cellIndex( const Vector3& point ) const
    {
        const auto hash = [this]( float coordinate, float prime )
        {
            const float product = std::floor( coordinate * m_cellsPerUnit ) * prime;
            return std::abs( product ) < 2147483648.0f ? std::uint32_t( std::int32_t( product ) )
                                                       : 0x80000000u;
        };
        return ( hash( point.x, 73856093.0f ) ^ hash( point.y, 19349663.0f ) ^
                   hash( point.z, 83492791.0f ) ) %
               std::uint32_t( m_buckets.size() );
    }

    /// Answers its own bucket.
    std::uint32_t put( const Vector3& position, T thing )
    {
        static constexpr Vector3 cCorners[] = { { 1, 1, 1 }, { 1, 1, -1 }, { 1, -1, 1 }, { -1, 1, 1 },
            { 1, -1, -1 }, { -1, -1, 1 }, { -1, 1, -1 }, { -1, -1, -1 } };
        const std::uint32_t home = cellIndex( position );
        m_buckets[home].push_back( thing );
        if ( m_overlap > 0 )
            for ( const Vector3& corner : cCorners )
                if ( const std::uint32_t index = cellIndex( position + corner * m_overlap ); index != home )
                    m_buckets[index].push_back( thing );
        return home;
    }

    const Vector<T>& getCell( const Vector3& point ) const { return m_buckets[cellIndex( point )]; }

    /// The buckets keep their room.
    void clear()
    {
        for ( Vector<T>& bucket : m_buckets )
            bucket.clear();
    }

private:
    Vector<Vector<T>> m_buckets;
    float m_cellsPerUnit;
    float m_overlap;
};

} // namespace ParticleCore
