#pragma once

#include <chrono>

#include <vorl/math/Frustum.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/scene/RenderableFrameNodeMemory.h>

namespace Vorl
{

class GraphicsLogicState;
class GraphicsScene;
class RenderableComponent;
class Resource;
class World;

/// How many nodes are extracted, or prepared, in one call at most.
inline constexpr std::size_t cFrameNodesPerChunk = 200;

/// The workers that extract may write the components of all kinds, and read transforms, skeletons and bounds.
struct ExtractionContext
{
    World& world;
    GraphicsLogicState& state;
};

/// One renderable in the two states that a frame lies between. What is new is paired with itself.
struct FramePreparePair
{
    const FrameNode* older;
    const FrameNode* newer;

    BlendWeights GetWeights( float blend ) const { return { blend, newer->isTeleported ? 1 : blend }; }
};

struct FrameBlendInfo
{
    int olderIndex = 0; ///< of the logic states
    int newerIndex = 0;
    float timeStep = 0;                   ///< the seconds of logic time since the last frame
    float blend = 1;                      ///< 0 shows the older state, 1 the newer
    std::chrono::nanoseconds logicTime{}; ///< which goes on in frames that prepare nothing
};

/// What one view asks for.
struct ViewQuery
{
    Math::Frustum frustum;
    std::uint32_t cameraBit;
    bool isShadowView;

    /// Whether the flags and the mask of a component let it into the view.
    bool Accepts( const RenderableComponent& component ) const;
};

/// What is done with the renderables of one kind in each frame. GraphicsScene::SetFrameSteps puts others in the
/// place of a kind's own, which they may call.
class RenderableFrameSteps
{
public:
    virtual ~RenderableFrameSteps() = default;

    // The logic side

    /// Appends components that get a node although no view may see them.
    virtual void AddUnseen( const ExtractionContext&, Vector<const RenderableComponent*>& /*found*/ ) {}

    /// Once, on one thread, before the chunks of any kind.
    virtual void BeginExtraction( const ExtractionContext& ) {}

    /// Gives each node, which knows its renderable, kind and entity, its record in the state's arena. Several
    /// chunks run at once.
    virtual void ExtractRenderablesData( std::span<FrameNode> nodes, const ExtractionContext& context ) = 0;

    // The render side

    /// Once for each state that is taken over, after its commands, with all of the kind that are in the scene. It may
    /// add visible records to the state's cameras. The list changes when one is removed from the scene.
    virtual void ConsumeGraphicsFrame( GraphicsLogicState&, std::span<SynchronizableRenderable* const> ) {}

    /// Gives each node, a copy of the newer one of its pair without the record, the record of this frame. Several
    /// chunks run at once.
    virtual void FramePrepare( std::span<FrameNode> nodes, std::span<const FramePreparePair> pairs,
        ConcurrentPageAllocator& memory, const FrameBlendInfo& blend ) = 0;
};

/// All that is special to one kind of renderables. Each scene makes its own from what has been filed; see
/// RenderableKind, from which they derive. Its own functions belong to the logic side.
class RenderableFunctionTable : public RenderableFrameSteps
{
public:
    explicit RenderableFunctionTable( GraphicsScene& scene )
        : m_scene( scene )
    {
    }

    GraphicsScene& GetScene() const { return m_scene; }

    virtual RenderableType GetType() const = 0;
    virtual int GetComponentId( const World& world ) const = 0;
    virtual RenderableComponent& AsComponent( void* component ) const = 0;

    // The pool

    virtual SynchronizableRenderable& CreateRenderable() = 0;
    virtual void DestroyRenderable( SynchronizableRenderable& renderable ) = 0;

    /// How many have been created and not destroyed.
    virtual std::size_t GetRenderableCount() const = 0;

    // Components that come and go

    /// The component has its renderable, whose AddRenderableGraphicsCmd follows what is placed here.
    virtual void OnAttached( RenderableComponent& ) {}

    /// Sees to it that the render side removes the renderable and schedules its release: by default at once. The
    /// component, which may be moved away, is null if another has been put in its place.
    virtual void OnDetached( SynchronizableRenderable& renderable, RenderableComponent* component );

    /// The release of a detached renderable has been scheduled, but is not due yet. Called after each synchronisation.
    virtual void OnReleaseCountdown( SynchronizableRenderable& ) {}

    /// Another world is about to be loaded. All components have been detached.
    virtual void OnWorldCleared() {}

    // Resources that change

    /// The type that OnResourceChanged hears of.
    virtual TypeHash GetResourceType() const { return TypeHash::None; }

    /// One has taken the place of another, or has come after it was missed.
    virtual void OnResourceChanged( World&, const SharedPtr<Resource>& /*fresh*/ ) {}

    /// Once in an update in which that has happened to any material.
    virtual void RefreshMaterials( World& ) {}

    // What is seen

    /// If not, FindVisible gets no candidates and is called once a view; and what it finds for a camera gets a node,
    /// but no visible record before ConsumeGraphicsFrame adds one.
    virtual bool IsInOctree() const { return true; }

    /// The boxes of an array of components, in their own space. What is left empty is always seen.
    virtual void GetBounds( const void* /*components*/, std::span<Math::Aabb> /*bounds*/ ) const {}

    /// Appends the components that the view accepts, of entities whose boxes it sees. Several calls run at once.
    virtual void FindVisible( World& world, const ViewQuery& query, std::span<const Entity> candidates,
        Vector<const RenderableComponent*>& found ) const = 0;

private:
    GraphicsScene& m_scene;
};

using RenderableKindFactory = UniquePtr<RenderableFunctionTable> ( * )( GraphicsScene& scene );

/// What has been filed.
Vector<RenderableKindFactory>& GetFiledRenderableKinds();

/// Every scene that is made from then on has the kind: `static const bool s_filed = FileRenderableKind<MeshKind>();`
template<class Kind>
bool FileRenderableKind()
{
    GetFiledRenderableKinds().push_back( []( GraphicsScene& scene ) -> UniquePtr<RenderableFunctionTable>
        { return MakeUnique<Kind>( scene ); } );
    return true;
}

} // namespace Vorl
