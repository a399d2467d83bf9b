#include <vorl/drawing/raytracing/RaytracingSteps.h>

#include <numbers>

#include <vorl/base/SmallVector.h>
#include <vorl/drawing/GraphicsSettings.h>
#include <vorl/drawing/MeshRenderableViewer.h>
#include <vorl/drawing/custom/CustomRenderable.h>
#include <vorl/drawing/custom/CustomRenderableComponent.h>
#include <vorl/drawing/raytracing/FrameTlasBuildContext.h>
#include <vorl/material/Material.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/scene/CameraComponent.h>
#include <vorl/scene/MeshComponent.h>
#include <vorl/scene/OctreeSystem.h>
#include <vorl/world/World.h>

namespace Vorl
{

namespace
{

using Nodes = SmallVector<AccelerationNode, cFrameNodesPerChunk>;

bool IsSimulated( const FrameNode& node )
{
    return node.userFlags & g_raytracingSimulateFlag;
}

/// What differs for meshes.
struct TracedMeshes
{
    using Component = MeshComponent;
    static constexpr const char* cZone = "RaytracingMeshRenderablePrepare";

    static bool HasSkeleton( const FrameNode& node ) { return FlatMeshRenderable::Of( node ).skeleton; }

    /// One for each entry, with its first pass.
    static void AddNodes( const FrameNode& node, ConcurrentPageAllocator& memory, Nodes& nodes )
    {
        const FlatMeshRenderable& record = FlatMeshRenderable::Of( node );
        const FlatRenderableViewer& viewer = GetViewer( RT_MESH );
        for ( const FlatMeshRenderable::Entry& part : record.GetEntries() )
        {
            const PassList passes = part.material->GetPasses();
            if ( part.renderQueueGroup > AccelerationNode::cLastGroup || passes.empty() )
                continue;
            PassSubmitEntry entry = MakeMeshEntry( part, node );
            entry.pass = passes[0];
            const Math::Matrix4* const transform =
                entry.flags & PassSubmitEntry::MultipleTransforms
                    ? std::construct_at(
                          memory.AllocateArray<Math::Matrix4>( 1 ).data(), GetEntityMatrix( record ) )
                    : viewer.GetWorldTransforms( &part, memory ).data();
            nodes.push_back( { entry, transform, IsSimulated( node ) } );
        }
    }
};

/// What differs for generated geometry.
struct TracedCustoms
{
    using Component = CustomRenderableComponent;
    static constexpr const char* cZone = "RaytracingCustomRenderablePrepare";

    static bool HasSkeleton( const FrameNode& ) { return false; }

    /// One for each pass of each child.
    static void AddNodes( const FrameNode& node, ConcurrentPageAllocator& memory, Nodes& nodes )
    {
        auto& renderable = static_cast<CustomRenderable&>( *node.m_renderable );
        for ( const CustomRenderableChild& child : renderable.GetChildren() )
        {
            const std::uint8_t group = child.ChooseGroup();
            if ( group > AccelerationNode::cLastGroup )
                continue;
            renderable.RefreshAccelerationStructures();
            const auto room = memory.AllocateArray<PassSubmitEntry>( child.GetNumPasses() );
            for ( PassSubmitEntry& entry : room.first( child.FillPassNodes( room.data(), room.size() ) ) )
            {
                entry.submitKey = group;
                nodes.push_back( { entry, child.m_worldTransforms, IsSimulated( node ) } );
            }
        }
    }
};

template<class Traced>
class RaytracingSteps final : public RenderableFrameSteps
{
public:
    RaytracingSteps( RenderableFrameSteps& plain, FrameTlasBuildContext& context )
        : m_plain( plain )
        , m_context( context )
    {
    }

    void AddUnseen( const ExtractionContext& context, Vector<const RenderableComponent*>& found ) override
    {
        m_plain.AddUnseen( context, found );
        context.world.Visit<const typename Traced::Component>(
            [&]( Entity, const RenderableComponent& component )
            {
                if ( component.GetRenderable() && component.GetFlags() & RF_VISIBLE )
                    found.push_back( &component );
            } );
    }

    void BeginExtraction( const ExtractionContext& context ) override
    {
        m_plain.BeginExtraction( context );
        m_boxes = &context.world.FindSystem<OctreeSystem>()->GetTree();
        m_margin = g_visibleFrustumMargin.Get();
        const CameraComponent* const camera = FindActivePerspectiveCamera( context.world ).camera;
        m_frustum.reset();
        if ( camera )
            m_frustum.emplace( camera->GetFrustum() ).AddMargin( m_margin );
    }

    void ExtractRenderablesData( std::span<FrameNode> nodes, const ExtractionContext& context ) override
    {
        m_plain.ExtractRenderablesData( nodes, context );
        for ( FrameNode& node : nodes )
            if ( node.m_flatRenderable )
                node.userFlags |= ChooseFlags( m_boxes->GetBox( node.entity ), Traced::HasSkeleton( node ) );
    }

    void ConsumeGraphicsFrame(
        GraphicsLogicState& state, std::span<SynchronizableRenderable* const> renderables ) override
    {
        m_plain.ConsumeGraphicsFrame( state, renderables );
    }

    void FramePrepare( std::span<FrameNode> nodes, std::span<const FramePreparePair> pairs,
        ConcurrentPageAllocator& memory, const FrameBlendInfo& blend ) override
    {
        const ProfilerScope zone( Traced::cZone );
        m_plain.FramePrepare( nodes, pairs, memory, blend );
        Nodes found;
        for ( const FrameNode& node : nodes )
            if ( node.m_flatRenderable && node.userFlags & g_raytracingVisibleFlag )
                Traced::AddNodes( node, memory, found );
        const auto kept = memory.AllocateArray<AccelerationNode>( found.size() );
        std::ranges::uninitialized_copy( found, kept );
        m_context.AddNodes( kept );
    }

private:
    /// What has bones is there for rays only while it is in view, or tall for the margin.
    std::uint32_t ChooseFlags( const Math::Aabb& box, bool hasSkeleton ) const
    {
        constexpr float cTan30 = std::numbers::inv_sqrt3_v<float>;
        if ( !m_frustum || box.IsEmpty() || m_frustum->CanSee( box ) ||
             ( hasSkeleton && 2 * box.halfExtents.y / cTan30 > m_margin ) )
            return g_raytracingVisibleFlag | g_raytracingSimulateFlag;
        return hasSkeleton ? 0 : g_raytracingVisibleFlag;
    }

    RenderableFrameSteps& m_plain;
    FrameTlasBuildContext& m_context;

    // Of the logic side.
    const BoxTree* m_boxes = nullptr;
    Optional<Math::Frustum> m_frustum;
    float m_margin = 0;
};

} // namespace

SharedPtr<RenderableFrameSteps> MakeRaytracingSteps(
    RenderableFunctionTable& kind, FrameTlasBuildContext& context )
{
    if ( kind.GetType() == RT_MESH )
        return MakeShared<RaytracingSteps<TracedMeshes>>( kind, context );
    return MakeShared<RaytracingSteps<TracedCustoms>>( kind, context );
}

} // namespace Vorl
