#pragma once

#include <vorl/base/Vector.h>
#include <vorl/drawing/PassSubmitEntry.h>
#include <vorl/math/Matrix4.h>

namespace Vorl
{

struct FrameNode;
struct GraphicsCamera;
struct PassState;

/// Render groups, with both ends.
struct GroupRange
{
    std::uint8_t first = 0;
    std::uint8_t last = cNoRenderGroup;
};

/// Puts what one view sees in the order in which it is drawn. Groups rise; in each, what is opaque comes by pass and
/// geometry, and then what is transparent, from back to front. It keeps its room from frame to frame.
///
///     queue.Collect( camera, groups, isShadowView );
///     for ( const ViewQueue::Batch& batch : queue.GetBatches() ) ...
class ViewQueue
{
public:
    /// Neighbours of one kind, pass and geometry. Where the pass draws instances, they share a draw.
    struct Batch
    {
        const PassState* state;
        std::span<const PassSubmitEntry> entries;
    };

    /// Asks the viewers of all kinds. Passes that cannot be drawn in such a view are left out.
    void Collect( const GraphicsCamera& camera, GroupRange groups, bool isShadowView );

    std::span<const Batch> GetBatches() const { return { m_batches.data(), m_batches.size() }; }

    // For viewers. `position` is where it lies in the world.

    bool Accepts( std::uint8_t group ) const
    {
        return group >= m_groups.first && group <= m_groups.last && group != cNoRenderGroup;
    }

    /// A copy of the entry for each pass; its group has been accepted.
    void Add( const PassSubmitEntry& entry, PassList passes, const Math::Vector3& position );

    /// What the renderable's FillPassNodes gives, with the kind and the flags of the node, if the group is accepted.
    void Add(
        const Renderable& part, std::uint8_t group, const FrameNode& node, const Math::Vector3& position );

private:
    struct Item
    {
        std::uint64_t key;
        std::uint64_t index;
    };

    const PassState& GetState( const PassSubmitEntry& entry ) const;

    /// Gives keys to the entries from that one on, which are the passes of one thing.
    void Enter( std::size_t first, const Math::Vector3& position );
    void MakeBatches();

    GroupRange m_groups;
    bool m_isShadowView = false;
    Math::Vector4 m_depthRow; ///< of the view matrix
    Vector<PassSubmitEntry> m_entries;
    Vector<Item> m_items;
    Vector<PassSubmitEntry> m_ordered;
    Vector<Batch> m_batches;
};

} // namespace Vorl
