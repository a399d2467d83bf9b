#include <vorl/drawing/ViewQueue.h>

#include <bit>

#include <vorl/base/SortByKey.h>
#include <vorl/drawing/FlatRenderableViewer.h>
#include <vorl/drawing/PassState.h>
#include <vorl/drawing/RunGuarded.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/scene/Renderable.h>
#include <vorl/scene/RenderableFrameNodeMemory.h>

namespace Vorl
{

namespace
{

/// A key is written from its weightiest part down. What a part loses by its width costs at most a shared draw.
struct Key
{
    std::uint64_t bits;

    Key Then( std::uint64_t part, int width ) const
    {
        return { bits << width | ( part & ( ( 1ull << width ) - 1 ) ) };
    }
};

Key MakeOpaqueKey( const PassSubmitEntry& entry, std::size_t placeInMaterial, std::uint32_t passNumber )
{
    constexpr std::size_t cLastPlace = 63;
    const std::uint64_t geometry =
        reinterpret_cast<std::uintptr_t>( entry.vertexData ) * 0x9E3779B97F4A7C15 >> 40;
    return Key{ entry.submitKey }
        .Then( false, 1 )
        .Then( std::min( placeInMaterial, cLastPlace ), 6 )
        .Then( passNumber, 16 )
        .Then( geometry, 24 )
        .Then( entry.transformCount, 8 )
        .Then( !( entry.flags & PassSubmitEntry::SharesDraws ), 1 );
}

/// `z` falls with the distance.
Key MakeTransparentKey( const PassSubmitEntry& entry, float z )
{
    const auto bits = std::bit_cast<std::uint32_t>( z );
    const std::uint32_t rising = std::signbit( z ) ? ~bits : bits | 1u << 31;
    return Key{ entry.submitKey }.Then( true, 1 ).Then( rising, 32 ).Then( 0, 23 );
}

/// The flags of the node that an entry is for.
std::uint8_t GetFlags( const Renderable& part, const FrameNode& node )
{
    const Math::Matrix4& place = part.GetWorldTransforms()[0];
    const auto axis = [&]( int row )
    { return Math::Vector3( place.rows[row].x, place.rows[row].y, place.rows[row].z ); };
    const bool isMirrored = Dot( axis( 0 ), Cross( axis( 1 ), axis( 2 ) ) ) < 0;
    return ( isMirrored ? PassSubmitEntry::Mirrored : 0 ) |
           ( node.isTeleported ? PassSubmitEntry::Teleported : 0 );
}

bool CanFollow( const PassSubmitEntry& a, const PassSubmitEntry& b, const PassState& state )
{
    return a.pass == b.pass && !( ( a.flags ^ b.flags ) & PassSubmitEntry::Mirrored ) &&
           a.vertexData == b.vertexData && a.indexData == b.indexData && a.type == b.type &&
           a.operationType == b.operationType &&
           ( !state.isInstanced ||
               ( a.transformCount == b.transformCount && a.flags & b.flags & PassSubmitEntry::SharesDraws ) );
}

} // namespace

void ViewQueue::Collect( const GraphicsCamera& camera, GroupRange groups, bool isShadowView, ViewShare share )
{
    const ProfilerScope zone( "ViewCollect" );
    m_groups = groups;
    m_isShadowView = isShadowView;
    m_depthRow = camera.view.GetViewMatrix().rows[2];
    m_entries.clear();
    m_items.clear();

    const auto getBegin = [&]( std::size_t index )
    { return camera.visible.data() + camera.visible.size() * index / share.count; };
    const std::span records( getBegin( share.index ), getBegin( share.index + 1 ) );
    for ( int kind = 0; kind < RT_COUNT; ++kind )
    {
        const auto type = RenderableType( kind );
        const std::span<const VisibleRecord> ofKind =
            std::ranges::equal_range( records, type, {}, &VisibleRecord::type );
        if ( !ofKind.empty() )
            RunGuarded( [&] { GetViewer( type ).ViewCollect( *this, ofKind ); } );
    }
    SortByKey( m_items, m_spare, GetKey );
}

void ViewQueue::Add( const PassSubmitEntry& entry, PassList passes, const Math::Vector3& position )
{
    const std::size_t first = m_entries.size();
    for ( const PassRecord* const pass : passes )
        m_entries.emplace_back( entry ).pass = pass;
    Enter( first, position );
}

void ViewQueue::Add(
    const Renderable& part, std::uint8_t group, const FrameNode& node, const Math::Vector3& position )
{
    if ( !Accepts( group ) )
        return;
    const std::size_t first = m_entries.size(), room = part.GetNumPasses();
    m_entries.resize( first + room );
    const std::uint8_t flags = GetFlags( part, node );
    m_entries.resize( first + std::min( room, part.FillPassNodes( m_entries.data() + first, room ) ) );
    for ( PassSubmitEntry& entry : std::span( m_entries.data(), m_entries.size() ).subspan( first ) )
    {
        entry.type = node.type;
        entry.userFlags = node.userFlags;
        entry.submitKey = group;
        entry.flags |= flags;
    }
    Enter( first, position );
}

const PassState& ViewQueue::GetState( const PassSubmitEntry& entry ) const
{
    return PassState::Of( *entry.pass, m_isShadowView, entry.flags & PassSubmitEntry::Mirrored );
}

void ViewQueue::Enter( std::size_t first, const Math::Vector3& position )
{
    bool isTransparent = false; // once a pass is, those on top of it have to wait too
    for ( std::size_t index = first; index < m_entries.size(); ++index )
    {
        const PassSubmitEntry& entry = m_entries.data()[index];
        const PassState& state = GetState( entry );
        if ( !state.vertex )
            continue;
        isTransparent |= state.isTransparent;
        const Key key =
            isTransparent
                ? MakeTransparentKey(
                      entry, ( m_depthRow * Math::Vector4( position.x, position.y, position.z, 1 ) ).Sum() )
                : MakeOpaqueKey( entry, index - first, state.number );
        m_items.push_back( { key.bits, index } );
    }
}

ViewQueue::Cut ViewQueue::FindCut( std::span<const ViewQueue* const> queues, std::size_t index )
{
    constexpr std::size_t cSamples = 256;
    Cut cut;
    std::size_t total = 0;
    for ( const ViewQueue* const queue : queues )
        total += cut.emplace_back( queue->m_items.size() );
    if ( index == queues.size() )
        return cut;

    // The key in the middle of what is to come before and what is not.
    const std::size_t wanted = total * index / queues.size(), step = total / cSamples + 1;
    SmallVector<std::uint64_t, 2 * cSamples> samples;
    for ( const ViewQueue* const queue : queues )
        for ( std::size_t i = 0; i < queue->m_items.size(); i += step )
            samples.push_back( queue->m_items.data()[i].key );
    if ( samples.empty() )
        return cut;
    const auto middle = samples.begin() + std::min( wanted / step, samples.size() - 1 );
    std::nth_element( samples.begin(), middle, samples.end() );

    // Of those that have this key, the first come before too; but none if they share a draw.
    SmallVector<std::size_t, 16> equal;
    std::size_t before = 0;
    bool sharesDraws = false;
    for ( std::size_t i = 0; i < queues.size(); ++i )
    {
        const Vector<Item>& items = queues[i]->m_items;
        const auto found =
            std::ranges::equal_range( std::span( items.data(), items.size() ), *middle, {}, &Item::key );
        cut[i] = found.data() - items.data();
        equal.push_back( found.size() );
        before += cut[i];
        if ( !found.empty() )
            sharesDraws |= queues[i]->GetState( queues[i]->m_entries[found.front().index] ).isInstanced;
    }
    for ( std::size_t i = 0; i < queues.size() && before < wanted && !sharesDraws; ++i )
    {
        const std::size_t taken = std::min( equal[i], wanted - before );
        cut[i] += taken;
        before += taken;
    }
    return cut;
}

void ViewQueue::MakeBatches( std::span<const ViewQueue* const> queues, std::size_t index )
{
    const ProfilerScope zone( "ViewMakeBatches" );
    constexpr int cQueueShift = 32;
    if ( queues.size() > 1 )
    {
        const Cut begin = FindCut( queues, index ), end = FindCut( queues, index + 1 );
        m_chosen.clear();
        for ( std::size_t queue = 0; queue < queues.size(); ++queue )
            for ( std::size_t i = begin[queue]; i < end[queue]; ++i )
            {
                const Item& item = queues[queue]->m_items.data()[i];
                m_chosen.push_back( { item.key, queue << cQueueShift | item.index } );
            }
        SortByKey( m_chosen, m_spare, GetKey );
    }
    const Vector<Item>& items = queues.size() > 1 ? m_chosen : m_items;

    m_batches.clear();
    m_ordered.resize( items.size() );
    PassSubmitEntry* entry = m_ordered.data();
    for ( const Item& item : items )
        *entry++ = queues[item.index >> cQueueShift]->m_entries.data()[std::uint32_t( item.index )];

    const PassSubmitEntry* const end = entry;
    for ( const PassSubmitEntry* first = m_ordered.data(); first != end; )
    {
        const PassState& state = GetState( *first );
        const PassSubmitEntry* const next = std::find_if( first + 1, end,
            [&]( const PassSubmitEntry& other ) { return !CanFollow( *first, other, state ); } );
        m_batches.push_back( { &state, { first, next } } );
        first = next;
    }
}

} // namespace Vorl
