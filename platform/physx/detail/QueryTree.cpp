#include "QueryTree.h"

#include "../PxRigidActor.h"
#include "BoxFinder.h"
#include "Bullet.h"

#include <cstring>

namespace physx::detail
{

namespace
{

/// The room that a moving shape has in its leaf, and that against rounding which all have.
constexpr float cLeafRoom = 0.1f;
constexpr float cLeafSlack = 1e-3f;

/// Leaves end here. Bullet's rebuild writes outside its arrays if the volume of a box is no finite float.
constexpr PxVec3 cLeafLimit{ 1e12f, 1e12f, 1e12f };

/// Fewer new leaves are not worth a rebuild.
constexpr int cFewLeaves = 16;

/// Groups of so many leaves are paired by trying all pairs.
constexpr int cSmallGroup = 4;

/// A ray through the edge between two triangles meets the mesh once.
constexpr float cSameHit = 1e-5f;

/// The way of a ray or a box through a tree. Blocks shorten it while it goes.
struct Path
{
    BoxFinder finder;
    const float& length;
};

template<class Visit>
void Descend( const btDbvtNode* node, const Path& path, const Visit& visit )
{
    using Lanes = BoxFinder::Lanes;
    const auto meets = [&]( const btDbvtVolume& box )
    {
        Lanes low, high;
        std::memcpy( &low, box.Mins().m_floats, sizeof( Lanes ) );
        std::memcpy( &high, box.Maxs().m_floats, sizeof( Lanes ) );
        return path.finder.Meets( low, high, path.length );
    };
    for ( ; meets( node->volume ); node = node->childs[1] )
    {
        if ( node->isleaf() )
            return visit( *static_cast<const PxShape*>( node->data ) );
        __builtin_prefetch( node->childs[1] ); // searches mostly wait for memory
        Descend( node->childs[0], path, visit );
    }
}

PxQueryHitType::Enum Classify( const PxShape& shape, const PxQueryFilter& filter, PxHitFlags flags )
{
    return filter.callback ? filter.callback->preFilter( filter.data, &shape, shape.getActor(), flags )
                           : PxQueryHitType::eBLOCK;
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
        if ( m_hits.hasBlock && hit.distance >= m_hits.block.distance )
            return;
        if ( type == PxQueryHitType::eBLOCK )
            Block( hit );
        else
            Touch( hit );
    }

private:
    void Block( const PxQueryHit& hit )
    {
        m_hits.hasBlock = true;
        m_hits.block = hit;
        m_length = std::max( hit.distance, 0.f );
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
            if ( m_hits.room.empty() || hit.distance >= m_hits.room.back().distance )
                return;
        }
        std::size_t place = m_hits.nbTouches - 1;
        for ( ; place > 0 && m_hits.room[place - 1].distance > hit.distance; --place )
            m_hits.room[place] = m_hits.room[place - 1];
        m_hits.room[place] = hit;
    }

    PxHitBuffer& m_hits;
    float& m_length;
};

} // namespace

void QueryTree::Tree::Rebuild( float share )
{
    if ( newLeaves <= cFewLeaves + share * float( nodes.m_leaves ) )
        return;
    nodes.optimizeTopDown( cSmallGroup );
    newLeaves = 0;
}

QueryTree::Tree& QueryTree::GetTree( const PxShape& shape )
{
    if ( !shape.getGeometry().isConvex() )
        return m_surfaces;
    return shape.getActor()->getKind() == PxActorKind::eSTATIC ? m_static : m_moving;
}

btDbvtVolume QueryTree::GetVolume( const PxShape& shape )
{
    const PxBounds3 bounds = shape.getGeometry().getBounds( shape.m_globalPose ).fattened( cLeafSlack );
    const auto limit = []( const PxVec3& corner )
    { return ToBullet( cLeafLimit.minimum( corner ).maximum( -cLeafLimit ) ); };
    return btDbvtVolume::FromMM( limit( bounds.minimum ), limit( bounds.maximum ) );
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
    btDbvtVolume volume = GetVolume( shape );
    Tree& tree = GetTree( shape );
    if ( shape.m_leaf )
    {
        tree.nodes.update( shape.m_leaf, volume, cLeafRoom );
        return;
    }
    shape.m_leaf = tree.nodes.insert( volume, &shape );
    ++tree.newLeaves;
    tree.Rebuild( 1 / 2.f );
}

bool QueryTree::Glide( PxShape& shape, const PxTransform& actorPose )
{
    shape.m_globalPose = actorPose * shape.getLocalPose();
    return shape.m_leaf && shape.m_leaf->volume.Contain( GetVolume( shape ) );
}

void QueryTree::Remove( PxShape& shape )
{
    if ( shape.m_leaf )
        GetTree( shape ).nodes.remove( shape.m_leaf );
    else
        std::erase( m_planes, &shape );
}

void QueryTree::Tidy()
{
    m_static.Rebuild( 1 / 8.f );
    m_surfaces.Rebuild( 1 / 8.f );
    m_moving.Rebuild( 1 / 4.f );
}

template<class Visit>
void QueryTree::Search( const BoxFinder& finder, const float& length, const Visit& visit ) const
{
    for ( const PxShape* plane : m_planes )
        visit( *plane );
    for ( const Tree* tree : { &m_moving, &m_static, &m_surfaces } )
        if ( tree->nodes.m_root )
            Descend( tree->nodes.m_root, { finder, length }, visit );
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

void QueryTree::VisitSurfaces( const PxBounds3& bounds, PxVisitor<const PxShape&> visit ) const
{
    if ( m_surfaces.nodes.m_root )
        Descend( m_surfaces.nodes.m_root, { { bounds.getCenter(), {}, bounds.getExtents() }, 0 }, visit );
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
