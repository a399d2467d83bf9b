#include "QueryTree.h"

#include "../PxRigidActor.h"

#include <tuple>

namespace physx::detail
{

namespace
{

/// The room that a moving shape has in its leaf, and that against rounding which all have.
constexpr float cLeafRoom = 0.1f;
constexpr float cLeafSlack = 1e-3f;

/// Leaves end here, as searches reckon with finite numbers.
constexpr PxVec3 cLeafLimit{ 1e12f, 1e12f, 1e12f };

/// A ray through the edge between two triangles meets the mesh once.
constexpr float cSameHit = 1e-5f;

PxBounds3 GetBox( const PxShape& shape )
{
    const PxBounds3 bounds = shape.getGeometry().getBounds( shape.getGlobalPose() ).fattened( cLeafSlack );
    const auto limit = []( const PxVec3& corner )
    { return cLeafLimit.minimum( corner ).maximum( -cLeafLimit ); };
    return { limit( bounds.minimum ), limit( bounds.maximum ) };
}

bool Contains( const PxBounds3& outer, const PxBounds3& inner )
{
    return outer.minimum == outer.minimum.minimum( inner.minimum ) &&
           outer.maximum == outer.maximum.maximum( inner.maximum );
}

PxQueryHitType::Enum Classify( const PxShape& shape, const PxQueryFilter& filter, PxHitFlags flags )
{
    return filter.callback ? filter.callback->preFilter( filter.data, &shape, shape.getActor(), flags )
                           : PxQueryHitType::eBLOCK;
}

/// Of hits at one distance the same comes first in any order of the search, so that a loaded scene answers alike.
bool IsNearer( const PxQueryHit& a, const PxQueryHit& b )
{
    return std::tie( a.distance, a.normal, a.position ) < std::tie( b.distance, b.normal, b.position );
}

/// Fills the answer of a ray or sweep, and shortens it at each block.
class Collector
{
public:
    Collector( PxHitBuffer& hits, float& length )
        : m_hits( hits )
        , m_length( length )
    {
    }

    void Add( const PxShape& shape, PxQueryHitType::Enum type, PxQueryHit hit )
    {
        hit.actor = shape.getActor();
        hit.shape = &shape;
        if ( m_hits.hasBlock && hit.distance > m_hits.block.distance )
            return;
        if ( type == PxQueryHitType::eBLOCK )
            Block( hit );
        else
            Touch( hit );
    }

private:
    void Block( const PxQueryHit& hit )
    {
        if ( m_hits.hasBlock && !IsNearer( hit, m_hits.block ) )
            return;
        m_hits.hasBlock = true;
        m_hits.block = hit;
        m_length = std::nextafter( std::max( hit.distance, 0.f ), PxMaxExtent ); // another may be as near
        for ( ; m_hits.nbTouches > 0 && m_hits.getTouches().back().distance > hit.distance;
              --m_hits.nbTouches )
            m_hits.hasDroppedTouches = false; // those lay farther still
    }

    void Touch( const PxQueryHit& hit )
    {
        const auto isSame = [&]( const PxQueryHit& other )
        { return other.shape == hit.shape && std::abs( other.distance - hit.distance ) <= cSameHit; };
        if ( std::ranges::any_of( m_hits.getTouches(), isSame ) )
            return;
        if ( m_hits.nbTouches < m_hits.room.size() )
            ++m_hits.nbTouches;
        else
        {
            m_hits.hasDroppedTouches = true;
            if ( m_hits.room.empty() || !IsNearer( hit, m_hits.room.back() ) )
                return;
        }
        std::size_t place = m_hits.nbTouches - 1;
        for ( ; place > 0 && IsNearer( hit, m_hits.room[place - 1] ); --place )
            m_hits.room[place] = m_hits.room[place - 1];
        m_hits.room[place] = hit;
    }

    PxHitBuffer& m_hits;
    float& m_length;
};

} // namespace

ShapeTree& QueryTree::GetTree( const PxShape& shape )
{
    if ( !shape.getGeometry().isConvex() )
        return m_surfaces;
    return shape.getActor()->getKind() == PxActorKind::eSTATIC ? m_static : m_moving;
}

void QueryTree::Place( PxShape& shape, const PxTransform& actorPose )
{
    shape.m_globalPose = actorPose * shape.getLocalPose();
    if ( shape.getGeometry().getType() == PxGeometryType::ePLANE )
    {
        if ( std::ranges::find( m_planes, &shape ) == m_planes.end() )
            m_planes.push_back( &shape );
        return;
    }
    ShapeTree& tree = GetTree( shape );
    const PxBounds3 box = GetBox( shape );
    if ( shape.m_leaf == PxShape::cNoLeaf )
    {
        tree.Insert( shape, box );
        tree.Tidy( 1 / 2.f );
    }
    else if ( !Contains( tree.GetBox( shape ), box ) )
        tree.Move( shape, box.fattened( cLeafRoom ) );
}

bool QueryTree::Glide( PxShape& shape, const PxTransform& actorPose )
{
    shape.m_globalPose = actorPose * shape.getLocalPose();
    return shape.m_leaf != PxShape::cNoLeaf && Contains( GetTree( shape ).GetBox( shape ), GetBox( shape ) );
}

void QueryTree::Remove( PxShape& shape )
{
    if ( shape.m_leaf != PxShape::cNoLeaf )
        GetTree( shape ).Remove( shape );
    else
        std::erase( m_planes, &shape );
}

void QueryTree::Tidy()
{
    m_static.Tidy( 1 / 8.f );
    m_surfaces.Tidy( 1 / 8.f );
    m_moving.Tidy( 1 / 4.f );
}

template<class Visit>
void QueryTree::Search( const BoxFinder& finder, const float& length, const Visit& visit ) const
{
    for ( const PxShape* plane : m_planes )
        visit( *plane );
    for ( const ShapeTree* tree : { &m_moving, &m_static, &m_surfaces } )
        tree->Search( finder, length, visit );
}

void QueryTree::Raycast( Ray ray, PxHitBuffer& hits, PxHitFlags flags, Filter filter ) const
{
    Collector collector( hits, ray.length );
    Search( BoxFinder( ray.origin, ray.direction ), ray.length,
        [&]( const PxShape& shape )
        {
            const auto type = Classify( shape, filter, flags );
            if ( type == PxQueryHitType::eNONE )
                return;
            std::optional<PxQueryHit> nearest;
            detail::Raycast( ray, shape.getGeometry(), shape.getGlobalPose(),
                [&]( const PxQueryHit& hit )
                {
                    if ( flags & PxHitFlag::eMESH_MULTIPLE )
                        collector.Add( shape, type, hit );
                    else if ( !nearest || hit.distance < nearest->distance )
                        nearest = hit;
                } );
            if ( nearest )
                collector.Add( shape, type, *nearest );
        } );
}

void QueryTree::Sweep( const Placed& mover, const PxVec3& direction, float distance, PxHitBuffer& hits,
    PxHitFlags flags, Filter filter ) const
{
    const PxBounds3 bounds = mover.GetBounds();
    Collector collector( hits, distance );
    Search( BoxFinder( bounds.getCenter(), direction, bounds.getExtents() ), distance,
        [&]( const PxShape& shape )
        {
            if ( const auto type = Classify( shape, filter, flags ); type != PxQueryHitType::eNONE )
                if ( const auto hit = detail::Sweep(
                         mover, direction, distance, { shape.getGeometry(), shape.getGlobalPose() }, flags ) )
                    collector.Add( shape, type, *hit );
        } );
}

void QueryTree::VisitShapes( const PxBounds3& bounds, PxVisitor<const PxShape&> visit ) const
{
    Search( BoxFinder( bounds.getCenter(), {}, bounds.getExtents() ), 0, visit );
}

void QueryTree::VisitSurfaces( const PxBounds3& bounds, PxVisitor<const PxShape&> visit ) const
{
    m_surfaces.Search( BoxFinder( bounds.getCenter(), {}, bounds.getExtents() ), 0, visit );
}

void QueryTree::Overlap( const Placed& volume, PxHitBuffer& hits, Filter filter ) const
{
    const PxBounds3 bounds = volume.GetBounds();
    Search( BoxFinder( bounds.getCenter(), {}, bounds.getExtents() ), 0,
        [&]( const PxShape& shape )
        {
            if ( hits.hasDroppedTouches || Classify( shape, filter, 0 ) == PxQueryHitType::eNONE ||
                 !detail::Overlap( volume, { shape.getGeometry(), shape.getGlobalPose() } ) )
                return;
            if ( hits.nbTouches < hits.room.size() )
                hits.room[hits.nbTouches++] = { shape.getActor(), &shape };
            else
                hits.hasDroppedTouches = true;
        } );
}

} // namespace physx::detail
