#include <vorl/scene/BoxTree.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <span>

namespace Vorl
{

namespace
{

/// A block with more is parted.
constexpr std::size_t cMostEntries = 64;

/// The room around boxes: a part of their size, and a little more.
constexpr float cRoomPerSize = 1.0f / 16;
constexpr float cLeastRoom = 0.25f;

bool Contains( const Math::Aabb& outer, const Math::Aabb& inner )
{
    const Math::Vector3 offset = inner.center - outer.center;
    const Math::Vector3 rest = outer.halfExtents - inner.halfExtents - Max( offset, -offset );
    return rest.x >= 0 && rest.y >= 0 && rest.z >= 0;
}

/// The lowest side on which a box is of any plane: it is seen unless that is negative, and wholly if it is positive.
float GetSide( const Math::Frustum& frustum, const Math::Aabb& box )
{
    float side = 1;
    for ( const Math::Plane& plane : frustum.planes )
        side = std::min( side, plane.GetSide( box ) );
    return side;
}

} // namespace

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
    Remove( m_slots[ent.GetIndex()].ent );
    Put( ent, {}, cWithoutBox );
}

void BoxTree::Remove( Entity ent )
{
    if ( const Slot* const slot = Find( ent ) )
    {
        Take( *slot );
        m_slots[ent.GetIndex()] = {};
    }
}

void BoxTree::Put( Entity ent, const Math::Aabb& box, std::uint32_t block )
{
    auto& [room, boxes, entities, hasChanged] = m_blocks[block];
    hasChanged = true;
    m_slots[ent.GetIndex()] = { ent, block, std::uint32_t( boxes.size() ) };
    boxes.push_back( box );
    entities.push_back( ent );
}

Math::Aabb BoxTree::Take( Slot slot )
{
    auto& [room, boxes, entities, hasChanged] = m_blocks[slot.block];
    hasChanged = true;
    const Math::Aabb taken = std::exchange( boxes[slot.index], boxes.back() );
    entities[slot.index] = entities.back();
    m_slots[entities.back().GetIndex()].index = slot.index;
    boxes.pop_back();
    entities.pop_back();
    return taken;
}

void BoxTree::SetBox( Entity ent, const Math::Aabb& box )
{
    const Slot* const slot = Find( ent );
    if ( !slot )
        return;
    Block& block = m_blocks[slot->block];
    Math::Aabb& present = block.boxes[slot->index];
    if ( present == box )
        return; // as for most, whose memory is only read
    const bool isUsable = !box.IsEmpty() && std::isfinite( Dot( box.center, box.center ) +
                                                           Dot( box.halfExtents, box.halfExtents ) );
    present = isUsable ? box : Math::Aabb();
    if ( isUsable ? Contains( block.room, box ) : slot->block == cWithoutBox )
        return;
    const std::lock_guard lock( m_mutex );
    m_strays.push_back( ent );
}

void BoxTree::Update()
{
    std::sort( m_strays.begin(), m_strays.end() ); // the workers have brought them in any order
    for ( const Entity ent : m_strays )
        if ( const Slot* const slot = Find( ent ) )
            Place( ent, Take( *slot ) );
    m_strays.clear();
    // Where all moves on, empty blocks are left behind.
    const auto isEmpty = []( const Block& block ) { return block.boxes.empty(); };
    if ( std::ranges::count_if( m_blocks, isEmpty ) > std::ssize( m_blocks ) / 2 + 1 )
        PlaceAll();
    // What moves within its room never makes that smaller, so each block has its turn.
    m_blocks[m_updateCount++ % m_blocks.size()].hasChanged = true;
    MeasureRooms();
}

void BoxTree::Place( Entity ent, const Math::Aabb& box )
{
    if ( box.IsEmpty() )
        return Put( ent, box, cWithoutBox );
    std::uint32_t node = 0;
    while ( m_nodes[node].axis )
        node = m_nodes[node].next + ( box.center.*m_nodes[node].axis > m_nodes[node].border );
    const std::uint32_t index = m_nodes[node].next;
    Put( ent, box, index );
    // Where all are at one place that fails, so it is not tried each time.
    if ( const std::size_t count = m_blocks[index].boxes.size();
         count > cMostEntries && std::has_single_bit( count - 1 ) )
        Split( node );
}

void BoxTree::Split( std::uint32_t node )
{
    const std::uint32_t near = m_nodes[node].next, far = std::uint32_t( m_blocks.size() );
    Math::Aabb centres;
    for ( const Math::Aabb& box : m_blocks[near].boxes )
        centres.Merge( box.center );
    using Axis = float Math::Vector3::*;
    const Axis axis = std::ranges::max( { &Math::Vector3::x, &Math::Vector3::y, &Math::Vector3::z }, {},
        [&]( Axis each ) { return centres.halfExtents.*each; } );
    const auto isFar = [&, border = centres.center.*axis]( const Math::Aabb& box )
    { return box.center.*axis > border; };
    if ( std::ranges::none_of( m_blocks[near].boxes, isFar ) )
        return; // they are all at one place

    m_blocks.emplace_back();
    const Block parted = std::exchange( m_blocks[near], {} );
    for ( std::size_t i = 0; i < parted.boxes.size(); ++i )
        Put( parted.entities[i], parted.boxes[i], isFar( parted.boxes[i] ) ? far : near );
    m_nodes[node] = { axis, centres.center.*axis, std::uint32_t( m_nodes.size() ) };
    m_nodes.push_back( { .next = near } );
    m_nodes.push_back( { .next = far } );
}

void BoxTree::PlaceAll()
{
    m_nodes.assign( 1, { .next = cFirstBlock } );
    for ( const Block& block : std::exchange( m_blocks, std::vector<Block>( cFirstBlock + 1 ) ) )
        for ( std::size_t i = 0; i < block.boxes.size(); ++i )
            Place( block.entities[i], block.boxes[i] );
}

void BoxTree::MeasureRooms()
{
    for ( Block& block : std::span( m_blocks ).subspan( cFirstBlock ) )
    {
        if ( !std::exchange( block.hasChanged, false ) )
            continue;
        block.room = {};
        for ( const Math::Aabb& box : block.boxes )
            block.room.Merge( box );
        const Math::Vector3& half = block.room.halfExtents;
        if ( !block.boxes.empty() )
            block.room.halfExtents +=
                Math::Vector3( cLeastRoom + cRoomPerSize * std::max( { half.x, half.y, half.z } ) );
    }
}

void BoxTree::Query( const Math::Frustum& frustum, Vector<Entity>& entities ) const
{
    for ( const Block& block : m_blocks )
    {
        const float side = block.room.IsEmpty() ? 1 : GetSide( frustum, block.room );
        if ( side > 0 )
            entities.insert( entities.end(), block.entities.begin(), block.entities.end() );
        else if ( side == 0 )
            for ( std::size_t i = 0; i < block.boxes.size(); ++i )
                if ( frustum.CanSee( block.boxes.data()[i] ) )
                    entities.push_back( block.entities.data()[i] );
    }
}

Math::Aabb BoxTree::GetBox( Entity ent ) const
{
    const Slot* const slot = Find( ent );
    return slot ? m_blocks[slot->block].boxes[slot->index] : Math::Aabb();
}

Math::Aabb BoxTree::GetBounds() const
{
    Math::Aabb bounds;
    for ( const Block& block : m_blocks )
        if ( !block.boxes.empty() )
            bounds.Merge( block.room );
    return bounds;
}

} // namespace Vorl
