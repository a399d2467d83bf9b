#include "ShapeTree.h"

#include "Bullet.h"

#include <BulletCollision/BroadphaseCollision/btDbvt.h>

namespace physx::detail
{

namespace
{

/// Fewer new shapes are not worth sorting.
constexpr float cFew = 16;

/// Groups of so many are paired by trying all pairs.
constexpr int cSmallGroup = 4;

float GetDistance( const PxBounds3& a, const PxBounds3& b )
{
    const PxVec3 way = ( ( a.minimum + a.maximum ) - ( b.minimum + b.maximum ) ).abs();
    return way.x + way.y + way.z;
}

} // namespace

void ShapeTree::Put( Place place, const Node& node )
{
    At( place ) = node;
    if ( node.IsLeaf() )
        node.GetShape().m_leaf = place;
    else
        m_parents[node.GetHalves() / 2] = place;
}

ShapeTree::Place ShapeTree::Split( Place place, const PxBounds3& box )
{
    if ( m_free.empty() )
    {
        m_free.push_back( Place( m_pairs.size() ) );
        m_pairs.emplace_back();
        m_parents.emplace_back();
    }
    const Place first = 2 * m_free.back();
    m_free.pop_back();
    Put( place, { box, std::uintptr_t( first ) + 1 } );
    return first;
}

void ShapeTree::Insert( PxShape& shape, const PxBounds3& box )
{
    ++m_newCount;
    Add( shape, box );
}

void ShapeTree::Move( PxShape& shape, const PxBounds3& box )
{
    Remove( shape );
    Add( shape, box );
}

void ShapeTree::Add( PxShape& shape, const PxBounds3& box )
{
    const Node leaf{ box, reinterpret_cast<std::uintptr_t>( &shape ) };
    if ( m_count++ == 0 )
        return Put( 0, leaf );
    Place place = 0;
    while ( !At( place ).IsLeaf() )
    {
        At( place ).box.include( box );
        const auto& [first, second] = GetHalves( At( place ) ).halves;
        const bool isFirstNearer = GetDistance( box, first.box ) < GetDistance( box, second.box );
        place = At( place ).GetHalves() + ( isFirstNearer ? 0 : 1 );
    }
    const Node neighbour = At( place );
    PxBounds3 both = neighbour.box;
    both.include( box );
    const Place first = Split( place, both );
    Put( first, neighbour );
    Put( first + 1, leaf );
}

void ShapeTree::Remove( PxShape& shape )
{
    const Place place = std::exchange( shape.m_leaf, PxShape::cNoLeaf );
    if ( --m_count == 0 )
        return;
    Place parent = m_parents[place / 2];
    m_free.push_back( place / 2 );
    Put( parent, At( place ^ 1 ) );
    while ( parent != 0 )
    {
        parent = m_parents[parent / 2];
        const PxBounds3 box = GetHalves( At( parent ) ).GetBox();
        if ( box.minimum == At( parent ).box.minimum && box.maximum == At( parent ).box.maximum )
            return;
        At( parent ).box = box;
    }
}

void ShapeTree::Tidy( float share )
{
    if ( float( m_newCount ) <= cFew + share * float( m_count ) )
        return;
    m_newCount = 0;
    if ( m_count == 0 )
        return;
    btDbvt sorted;
    sorted.m_root = Copy( At( 0 ) );
    sorted.m_leaves = int( m_count );
    sorted.optimizeTopDown( cSmallGroup );
    m_pairs.resize( 1 );
    m_parents.resize( 1 );
    m_free.clear();
    Take( 0, *sorted.m_root );
}

btDbvtNode* ShapeTree::Copy( const Node& node ) const
{
    auto* copy = new ( btAlignedAlloc( sizeof( btDbvtNode ), 16 ) ) btDbvtNode(); // Bullet's tree frees it
    copy->volume = btDbvtVolume::FromMM( ToBullet( node.box.minimum ), ToBullet( node.box.maximum ) );
    if ( node.IsLeaf() )
        copy->data = &node.GetShape();
    else
        for ( int i = 0; i < 2; ++i )
            copy->childs[i] = Copy( GetHalves( node ).halves[i] );
    return copy;
}

void ShapeTree::Take( Place place, const btDbvtNode& node )
{
    const PxBounds3 box{ FromBullet( node.volume.Mins() ), FromBullet( node.volume.Maxs() ) };
    if ( node.isleaf() )
        return Put( place, { box, reinterpret_cast<std::uintptr_t>( node.data ) } );
    const Place first = Split( place, box );
    Take( first, *node.childs[0] );
    Take( first + 1, *node.childs[1] );
}

} // namespace physx::detail
