#include <vorl/scene/BoxTree.h>

#include <algorithm>
#include <cmath>

// The compiler cannot see that a switch in there over three bits has all its cases.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"
#include <BulletCollision/BroadphaseCollision/btDbvt.h>
#pragma GCC diagnostic pop

namespace Vorl
{

namespace
{

/// The room around a box: a part of its size, and a little more.
constexpr float cRoomPerSize = 0.5f;
constexpr float cLeastRoom = 0.25f;
/// How many times that room is added on the side to which a box has left its last one.
constexpr float cRoomAhead = 4;
/// For so many boxes that are placed, one other is placed anew, which keeps the tree in shape.
constexpr std::size_t cPlacedPerTidied = 8;

btVector3 ToBullet( const Math::Vector3& v )
{
    return { v.x, v.y, v.z };
}

Math::Vector3 FromBullet( const btVector3& v )
{
    return { v.x(), v.y(), v.z() };
}

bool Contains( const Math::Aabb& outer, const Math::Aabb& inner )
{
    const Math::Vector3 offset = inner.center - outer.center;
    const Math::Vector3 rest = outer.halfExtents - inner.halfExtents - Max( offset, -offset );
    return rest.x >= 0 && rest.y >= 0 && rest.z >= 0;
}

/// Spreads numbers that follow each other over all 32 bits.
std::uint32_t Scatter( Entity ent )
{
    return ent.GetIndex() * 2654435769u;
}

/// It lies a little off the middle, for each entity in another way: equal boxes would make a list of the tree.
Math::Aabb MakeRoom( const Math::Aabb& box, const Math::Aabb& lastRoom, Entity ent )
{
    const Math::Vector3& half = box.halfExtents;
    const float room = cLeastRoom + cRoomPerSize * std::min( { half.x, half.y, half.z } );
    const auto offset = [&]( int shift )
    { return ( float( Scatter( ent ) >> shift & 1023 ) / 1023 - 0.5f ) * room / 4; };
    Math::Aabb result{
        box.center + Math::Vector3( offset( 22 ), offset( 12 ), offset( 2 ) ), half + Math::Vector3( room ) };
    if ( !lastRoom.IsEmpty() )
        result.Merge(
            Math::Aabb{ result.center + ( box.center - lastRoom.center ).Normalized() * ( cRoomAhead * room ),
                result.halfExtents } );
    return result;
}

Entity GetEntityOf( const btDbvtNode& leaf )
{
    return Entity( std::uint32_t( reinterpret_cast<std::uintptr_t>( leaf.data ) ) );
}

} // namespace

BoxTree::BoxTree()
    : m_tree( MakeUnique<btDbvt>() )
{
}

BoxTree::~BoxTree() = default;

const BoxTree::Slot* BoxTree::Find( Entity ent ) const
{
    return ent.GetIndex() < m_slots.size() && m_slots[ent.GetIndex()].ent == ent ? &m_slots[ent.GetIndex()]
                                                                                 : nullptr;
}

void BoxTree::Add( Entity ent )
{
    if ( Find( ent ) )
        return;
    if ( ent.GetIndex() >= m_slots.size() )
        m_slots.resize( ent.GetIndex() + 1 );
    Slot& slot = m_slots[ent.GetIndex()];
    Remove( slot.ent );
    slot.ent = ent;
    SetBoxless( slot, true );
}

void BoxTree::Remove( Entity ent )
{
    if ( !Find( ent ) )
        return;
    Slot& slot = m_slots[ent.GetIndex()];
    if ( slot.leaf )
        m_tree->remove( slot.leaf );
    SetBoxless( slot, false );
    slot = {};
}

void BoxTree::SetBoxless( Slot& slot, bool isBoxless )
{
    if ( isBoxless == ( slot.boxlessIndex != cNowhere ) )
        return;
    if ( isBoxless )
    {
        slot.boxlessIndex = std::uint32_t( m_boxless.size() );
        m_boxless.push_back( slot.ent );
        return;
    }
    const Entity last = m_boxless[slot.boxlessIndex] = m_boxless.back();
    m_slots[last.GetIndex()].boxlessIndex = slot.boxlessIndex;
    m_boxless.pop_back();
    slot.boxlessIndex = cNowhere;
}

void BoxTree::SetBox( Entity ent, const Math::Aabb& box )
{
    if ( !Find( ent ) )
        return;
    Slot& slot = m_slots[ent.GetIndex()];
    const bool isUsable = !box.IsEmpty() && std::isfinite( Dot( box.center, box.center ) +
                                                           Dot( box.halfExtents, box.halfExtents ) );
    slot.box = isUsable ? box : Math::Aabb();
    if ( isUsable ? Contains( slot.room, box ) : !slot.leaf )
        return;
    const std::lock_guard lock( m_mutex );
    m_strays.push_back( ent );
}

void BoxTree::Update()
{
    // In a row they would make a list of the tree; and the workers have brought them in any order.
    std::sort(
        m_strays.begin(), m_strays.end(), []( Entity a, Entity b ) { return Scatter( a ) < Scatter( b ); } );
    for ( const Entity ent : m_strays )
        if ( Find( ent ) )
            Place( m_slots[ent.GetIndex()] );
    // Not optimizeTopDown: it cuts a flat world into layers, all of which every view meets.
    m_tree->optimizeIncremental( int( ( m_strays.size() + cPlacedPerTidied - 1 ) / cPlacedPerTidied ) );
    m_strays.clear();
}

void BoxTree::Place( Slot& slot )
{
    SetBoxless( slot, slot.box.IsEmpty() );
    if ( slot.box.IsEmpty() )
    {
        if ( slot.leaf )
            m_tree->remove( std::exchange( slot.leaf, nullptr ) );
        slot.room = {};
        return;
    }
    slot.room = MakeRoom( slot.box, slot.room, slot.ent );
    btDbvtVolume volume =
        btDbvtVolume::FromCE( ToBullet( slot.room.center ), ToBullet( slot.room.halfExtents ) );
    if ( slot.leaf )
        m_tree->update( slot.leaf, volume );
    else
        slot.leaf = m_tree->insert( volume, reinterpret_cast<void*>( std::uintptr_t( slot.ent.GetId() ) ) );
}

void BoxTree::Query( const Math::Frustum& frustum, Vector<Entity>& entities ) const
{
    struct Collector final : btDbvt::ICollide
    {
        const BoxTree* tree;
        const Math::Frustum* frustum;
        Vector<Entity>* entities;

        /// Gets the branches that lie wholly inside, and single leaves whose room is seen.
        bool AllLeaves( const btDbvtNode* node ) override
        {
            return node->isinternal() ||
                   frustum->CanSee( tree->m_slots[GetEntityOf( *node ).GetIndex()].box );
        }

        void Process( const btDbvtNode* leaf ) override { entities->push_back( GetEntityOf( *leaf ) ); }
    } collector;

    collector.tree = this;
    collector.frustum = &frustum;
    collector.entities = &entities;

    btVector3 normals[Math::Frustum::PLANE_COUNT];
    btScalar offsets[Math::Frustum::PLANE_COUNT];
    for ( unsigned i = 0; i < Math::Frustum::PLANE_COUNT; ++i )
    {
        normals[i] = ToBullet( frustum.planes[i].normal );
        offsets[i] = frustum.planes[i].d;
    }
    btDbvt::collideKDOP( m_tree->m_root, normals, offsets, Math::Frustum::PLANE_COUNT, collector );
    entities.insert( entities.end(), m_boxless.begin(), m_boxless.end() );
}

Math::Aabb BoxTree::GetBox( Entity ent ) const
{
    const Slot* const slot = Find( ent );
    return slot ? slot->box : Math::Aabb();
}

Math::Aabb BoxTree::GetBounds() const
{
    const btDbvtNode* const root = m_tree->m_root;
    return root ? Math::Aabb{ FromBullet( root->volume.Center() ), FromBullet( root->volume.Extents() ) }
                : Math::Aabb();
}

} // namespace Vorl
