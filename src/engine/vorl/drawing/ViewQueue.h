#pragma once

#include <vorl/base/SmallVector.h>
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

/// One of so many parts of a view.
struct ViewShare
{
    std::size_t index = 0;
    std::size_t count = 1;
};

/// Puts what one view sees in the order in which it is drawn. Groups rise; in each, what is opaque comes by pass and
/// geometry, and then what is transparent, from back to front. It keeps its room from frame to frame.
///
///     queue.Collect( camera, groups, isShadowView );
///     queue.MakeBatches( std::array{ &queue } );
///     for ( const ViewQueue::Batch& batch : queue.GetBatches() ) ...
///
/// Several queues share a large view. When each has collected its share of what is seen, each makes the batches of its
/// share of the whole order, which is the same for any number of them.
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
    void Collect( const GraphicsCamera& camera, GroupRange groups, bool isShadowView, ViewShare share = {} );

    /// The queues are those that have shared the view, in order, with this one at the index of its share. They stay as
    /// they are until the batches are drawn.
    void MakeBatches( std::span<const ViewQueue* const> queues, std::size_t index = 0 );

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
        std::uint64_t index; ///< of its entry
    };

    /// How many items of each queue come before a place in the common order.
    using Cut = SmallVector<std::size_t, 16>;

    const PassState& GetState( const PassSubmitEntry& entry ) const;

    /// Gives keys to the entries from that one on, which are the passes of one thing.
    void Enter( std::size_t first, const Math::Vector3& position );

    static std::uint64_t GetKey( const Item& item ) { return item.key; }

    /// Where that share begins.
    static Cut FindCut( std::span<const ViewQueue* const> queues, std::size_t index );

    GroupRange m_groups;
    bool m_isShadowView = false;
    Math::Vector4 m_depthRow; ///< of the view matrix
    Vector<PassSubmitEntry> m_entries;
    Vector<Item> m_items;
    Vector<Item> m_spare;  ///< for sorting
    Vector<Item> m_chosen; ///< of the own share, from all queues
    Vector<PassSubmitEntry> m_ordered;
    Vector<Batch> m_batches;
};

} // namespace Vorl
