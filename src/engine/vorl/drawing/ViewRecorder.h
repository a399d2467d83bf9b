#pragma once

#include <vorl/drawing/FramePlan.h>
#include <vorl/drawing/RenderContext.h>

namespace Vorl
{

struct UnitRecord;

/// Records a share of one view a frame, on a context of its own. Any number of them run at once, and FrameRecorder is
/// who has them do it:
///
///     recorder.Begin( plan, view, share );
///     recorder.Collect();              // when all that share the view have done so ...
///     recorder.Record( queues );
///     ... execute recorder.GetContext() with the others ...
///     recorder.AddMatricesTo( history );
class ViewRecorder
{
public:
    ViewRecorder( Ogre::RenderBackend& backend, bool isDependent );

    void Begin( const FramePlan& plan, const PlannedView& view, ViewShare share );

    void Collect();

    const ViewQueue& GetQueue() const { return m_queue; }

    /// The queues are those of the view's shares, in order. The frame's GPU memory is mapped. A batch that fails is
    /// reported and left out.
    void Record( std::span<const ViewQueue* const> queues );

    Ogre::RenderContext& GetContext() const { return m_context.GetRenderSystemContext(); }

    /// Of what it has drawn with programs that ask for the last frame. They lie in the frame's memory.
    void AddMatricesTo( DrawHistory& history ) const;

private:
    /// What the pipeline state in use has been made for.
    struct Bound
    {
        const PassState* state = nullptr;
        const Ogre::VertexDeclaration* declaration = nullptr;
        std::uint8_t operationType = 0;

        bool operator==( const Bound& ) const = default;
    };

    void SetSources();
    void SetTarget();
    void Draw( const ViewQueue::Batch& batch );
    void SetPass( const PassRecord& pass, std::uint32_t texturesRead );
    /// Null when the unit has none of its own. Without a shadow map nothing is in the shadow.
    const Ogre::TexturePtr* FindTexture( const UnitRecord& unit, std::size_t& nextShadow ) const;
    void NoteMatrices( const ViewQueue::Batch& batch );

    RenderContext m_context;
    ViewQueue m_queue;
    Vector<std::pair<std::uint64_t, std::span<const Math::Matrix4>>> m_matrices;

    // While it records.
    const FramePlan* m_plan = nullptr;
    const PlannedView* m_view = nullptr;
    ViewShare m_share;
    std::span<const PlannedView> m_shadows;
    Bound m_bound;
};

} // namespace Vorl
