#pragma once

#include <array>

#include <vorl/entity/Entity.h>
#include <vorl/scene/ConstantData.h>
#include <vorl/scene/RenderableType.h>

namespace Vorl
{

class SynchronizableRenderable;

/// One renderable in one logic state, or in one render frame.
struct FrameNode
{
    SynchronizableRenderable* m_renderable = nullptr;
    /// The FlatMeshRenderable of a mesh, the constants of other kinds. A node that gets none is not drawn.
    const void* m_flatRenderable = nullptr;
    Entity entity;
    std::uint32_t userFlags = 0;
    std::uint32_t entryCount = 0; ///< of the constants
    RenderableType type = RT_MESH;
    bool isTeleported = false;

    ConstantList GetConstants() const
    {
        return { static_cast<const ConstantEntry*>( m_flatRenderable ), entryCount };
    }

    void SetConstants( ConstantList constants )
    {
        m_flatRenderable = constants.data();
        entryCount = std::uint32_t( constants.size() );
    }
};

/// What orders nodes, and the visible records of a view: the kind, then the address.
inline std::uint64_t GetSortKey( RenderableType type, const SynchronizableRenderable* renderable )
{
    return std::uint64_t( type ) << 56 | reinterpret_cast<std::uintptr_t>( renderable );
}

inline std::uint64_t GetSortKey( const FrameNode& node )
{
    return GetSortKey( node.type, node.m_renderable );
}

/// The nodes of a state or a frame, ordered by kind and address, and the memory of their records.
class RenderableFrameNodeMemory
{
public:
    /// Forgets nodes and records, and keeps the room.
    void Reset();

    /// New nodes at the end, until the next call.
    std::span<FrameNode> AppendFrameNodes( std::size_t count );

    /// Orders the nodes, keeps one for each renderable, and finds the groups.
    void SortFrameNodes();

    /// Drops the nodes that have no record. The others have to be in order.
    void DropEmptyNodes();

    std::span<FrameNode> GetGroup( RenderableType type ) { return m_groups[type]; }

    std::span<const FrameNode> GetGroup( RenderableType type ) const { return m_groups[type]; }

    std::span<FrameNode> GetFrameNodes() { return { m_nodes.data(), m_nodes.size() }; }

    std::span<const FrameNode> GetFrameNodes() const { return { m_nodes.data(), m_nodes.size() }; }

    ConcurrentPageAllocator& GetArena() { return m_arena; }

private:
    void FindGroups();

    Vector<FrameNode> m_nodes;
    Vector<FrameNode> m_spareNodes; ///< for sorting
    std::array<std::span<FrameNode>, RT_COUNT> m_groups;
    ConcurrentPageAllocator m_arena;
};

} // namespace Vorl
