#include <vorl/perf/ProfilerScope.h>
#include <vorl/scene/FlatMeshRenderable.h>
#include <vorl/scene/MeshComponent.h>
#include <vorl/scene/MeshRenderable.h>
#include <vorl/scene/RenderableKind.h>
#include <vorl/world/SkeletonComponent.h>

namespace Vorl
{

namespace
{

/// The look-ups of so many nodes are done ahead: their data comes from memory side by side, and is still near when
/// it is read.
constexpr std::size_t cLookAhead = 64;

template<class T>
void Prefetch( const T* object, std::size_t size = sizeof( T ) )
{
    constexpr std::size_t cCacheLine = 64;
    const char* const bytes = reinterpret_cast<const char*>( object );
    for ( std::size_t offset = 0; offset < size; offset += cCacheLine )
        __builtin_prefetch( bytes + offset );
    __builtin_prefetch( bytes + size - 1 );
}

MeshRenderable* GetRenderableOf( const MeshComponent& component )
{
    return static_cast<MeshRenderable*>( component.GetRenderable() );
}

/// A base, so that it outlives the pool of the renderables that have its blocks.
struct PoseMemories
{
    std::array<GraphicsPoseMemMgr, cLogicStateCount> m_poseMemories;
};

class MeshKind final
    : private PoseMemories
    , public RenderableKind<RT_MESH, MeshComponent, MeshRenderable>
{
public:
    using RenderableKind::RenderableKind;

    void OnAttached( RenderableComponent& component ) override
    {
        // It may have waited, in a template or a command, while its files were edited.
        MeshComponent& mesh = static_cast<MeshComponent&>( component );
        mesh.RefreshMesh();
        mesh.RefreshMaterials();
    }

    TypeHash GetResourceType() const override { return GetTypeHash<Mesh>(); }

    void OnResourceChanged( World& world, const SharedPtr<Resource>& ) override
    {
        world.Visit<MeshComponent>( []( Entity, MeshComponent& component ) { component.RefreshMesh(); } );
    }

    void RefreshMaterials( World& world ) override
    {
        world.Visit<MeshComponent>(
            []( Entity, MeshComponent& component ) { component.RefreshMaterials(); } );
    }

    void BeginExtraction( const ExtractionContext& context ) override
    {
        const int index = context.state.index;
        context.world.Visit<const MeshComponent, const SkeletonComponent>(
            [&]( Entity, const MeshComponent& component, const SkeletonComponent& bones )
            {
                MeshRenderable* const renderable = GetRenderableOf( component );
                if ( !renderable )
                    return;
                if ( renderable->GetSkeleton() != bones.GetSkeletonHolder() )
                {
                    context.state.Keep( renderable->GetSkeleton() );
                    renderable->SetSkeleton( bones.GetSkeletonHolder() );
                }
                renderable->ReservePoses( index, bones.GetSkeletonPoseCount(), m_poseMemories[index] );
            } );
    }

    void ExtractRenderablesData( std::span<FrameNode> nodes, const ExtractionContext& context ) override
    {
        context.world.CheckAccess<MeshComponent, const TransformComponent, const SkeletonComponent>();
        for ( std::size_t first = 0; first < nodes.size(); first += cLookAhead )
            ExtractSome( nodes.subspan( first, std::min( cLookAhead, nodes.size() - first ) ), context );
    }

    void FramePrepare( std::span<FrameNode> nodes, std::span<const FramePreparePair> pairs,
        ConcurrentPageAllocator& memory, const FrameBlendInfo& blend ) override
    {
        const ProfilerScope zone( "MeshRenderablePrepare" );
        const auto getBlender = []( const FramePreparePair& pair ) {
            return FlatMeshBlender{
                FlatMeshRenderable::Of( *pair.older ), FlatMeshRenderable::Of( *pair.newer ) };
        };
        std::size_t size = 0;
        for ( const FramePreparePair& pair : pairs )
        {
            __builtin_prefetch( pair.older->m_flatRenderable );
            size += getBlender( pair ).GetRequiredSize();
        }
        FrameBlock block( memory, size );
        for ( std::size_t i = 0; i < nodes.size(); ++i )
            nodes[i].m_flatRenderable =
                &getBlender( pairs[i] ).Write( block, pairs[i].GetWeights( blend.blend ) );
    }

private:
    static void ExtractSome( std::span<FrameNode> nodes, const ExtractionContext& context )
    {
        Ecs& store = context.world.GetStore();
        std::tuple<MeshComponent*, const TransformComponent*, const SkeletonComponent*> found[cLookAhead];
        for ( std::size_t i = 0; i < nodes.size(); ++i )
        {
            found[i] = store.GetComponents<MeshComponent, const TransformComponent, const SkeletonComponent>(
                nodes[i].entity );
            const auto& [component, transform, skeleton] = found[i];
            static_cast<const MeshRenderable*>( nodes[i].m_renderable )->Prefetch();
            if ( component )
                Prefetch<RenderableComponent>( component );
            if ( transform )
                Prefetch( &transform->world );
        }

        FlatMeshWriter writers[cLookAhead];
        std::size_t size = 0;
        for ( std::size_t i = 0; i < nodes.size(); ++i )
        {
            const auto& [component, transform, skeleton] = found[i];
            writers[i] = {};
            if ( !component || component->GetRenderable() != nodes[i].m_renderable )
                continue;
            MeshRenderable* const renderable = GetRenderableOf( *component );
            if ( component->IsDirty() && renderable->GetMesh() &&
                 renderable->GetMesh() != component->GetMesh() )
                context.state.Keep( renderable->GetMesh() );
            component->Synchronize();
            nodes[i].userFlags = component->GetUserFlags();
            nodes[i].isTeleported = component->ConsumeTeleportRequest();
            writers[i] = { component, renderable, &GetPlaceToDraw( transform ), skeleton };
            size += writers[i].GetRequiredSize();
        }

        FrameBlock block( context.state.nodes.GetArena(), size );
        for ( std::size_t i = 0; i < nodes.size(); ++i )
            if ( writers[i].component )
                nodes[i].m_flatRenderable = &writers[i].Write( block, context.state.index );
    }
};

const bool s_filed = FileRenderableKind<MeshKind>();

} // namespace

} // namespace Vorl
