#include <vorl/spatial/PointOctree.h>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl::Detail
{

std::size_t GetOctreePoolSize( std::size_t depth )
{
    constexpr std::size_t cMaxDepth = 6;
    if ( depth > cMaxDepth )
        VORL_ABORT( Message( "Max allowed octree depth ", cMaxDepth, ", got:  ", depth ) );
    return std::size_t( 1 ) << 3 * depth;
}

Math::Aabb GetOctant( const Math::Aabb& box, int index )
{
    static constexpr Math::Vector3 cSides[cOctants] = { { -1, -1, -1 }, { -1, -1, 1 }, { 1, -1, 1 },
        { 1, -1, -1 }, { -1, 1, -1 }, { -1, 1, 1 }, { 1, 1, 1 }, { 1, 1, -1 } };
    const Math::Vector3 corner = box.center + box.halfExtents * cSides[index];
    return Math::Aabb::FromCorners( Min( corner, box.center ), Max( corner, box.center ) );
}

static bool Contains( const Math::Aabb& box, const Math::Vector3& point )
{
    const Math::Vector3 offset = box.center - point;
    return std::abs( offset.x ) <= box.halfExtents.x && std::abs( offset.y ) <= box.halfExtents.y &&
           std::abs( offset.z ) <= box.halfExtents.z;
}

int FindOctant( const Math::Aabb& box, const Math::Vector3& point )
{
    int index = 0;
    while ( index < cOctants && !Contains( GetOctant( box, index ), point ) )
        ++index;
    return index;
}

} // namespace Vorl::Detail
