// What the scene does with particles in each frame.

#include <mutex>

#include <vorl/base/UnorderedMap.h>
#include <vorl/drawing/FlatRenderableViewer.h>
#include <vorl/particle/ParticleCommands.h>
#include <vorl/particle/ParticleComponent.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/scene/GraphicsScene.h>
#include <vorl/scene/RenderableKind.h>
#include <vorl/world/RunInParallel.h>

namespace Vorl
{

namespace
{

/// An effect that is further out of all views than this goes on in longer steps.
constexpr float cCullingMargin = 5;

/// An effect costs much more than a mesh, so the workers share a chunk too: so many are worth one.
constexpr std::size_t cEffectsPerWorker = 25;

/// To ask whether they are seen, so many are.
constexpr int cEffectsPerSearch = 250;

ParticleRenderable& AsParticles( SynchronizableRenderable* renderable )
{
    return static_cast<ParticleRenderable&>( *renderable );
}

class ParticleRenderableKind final : public RenderableKind<RT_PARTICLE, ParticleComponent, ParticleRenderable>
{
public:
    using RenderableKind::RenderableKind;

    void OnAttached( RenderableComponent& component ) override { component.Synchronize(); }

    void OnDetached( SynchronizableRenderable& renderable, RenderableComponent* component ) override
    {
        ParticleRenderable& particles = AsParticles( &renderable );
        const SharedPtr<Particle> particle = std::exchange( particles.m_requested, nullptr );
        const bool playsOut =
            particle && particle->FadesOutOnRelease() && component && ( component->GetFlags() & RF_VISIBLE );
        if ( playsOut )
            m_orphans.emplace( &renderable, std::move( static_cast<ParticleComponent&>( *component ) ) );
        GetScene().GetCommandBuffer().Emplace<ReleaseParticleSystemGraphicsCmd>( &particles, playsOut );
    }

    void OnReleaseCountdown( SynchronizableRenderable& renderable ) override
    {
        m_orphans.erase( &renderable );
    }

    void OnWorldCleared() override
    {
        for ( const auto& [renderable, orphan] : m_orphans )
            GetScene().GetCommandBuffer().Emplace<ReleaseParticleSystemGraphicsCmd>(
                &AsParticles( orphan.GetRenderable() ), false );
    }

    TypeHash GetResourceType() const override { return GetTypeHash<Particle>(); }

    void OnResourceChanged( World& world, const SharedPtr<Resource>& fresh ) override
    {
        world.Visit<ParticleComponent>(
            [&]( Entity, const ParticleComponent& component )
            {
                if ( !component.GetRenderable() )
                    return;
                ParticleRenderable& particles = AsParticles( component.GetRenderable() );
                const SharedPtr<Particle>& playing = particles.m_requested;
                if ( component.GetParticle() == fresh->GetNameId() )
                    component.RequestParticleSystem();
                else if ( playing &&
                          std::ranges::any_of( playing->ListEmitted(),
                              [&]( const SharedPtr<Particle>& emitted ) { return emitted == fresh; } ) )
                    GetScene().GetCommandBuffer().Emplace<ChangeParticleSystemGraphicsCmd>(
                        &particles, playing );
            } );
    }

    void RefreshMaterials( World& world ) override
    {
        const auto refresh = [this]( const ParticleComponent& component )
        {
            if ( SynchronizableRenderable* renderable = component.GetRenderable() )
                GetScene().GetCommandBuffer().Emplace<RefreshMaterialsParticleSystemGraphicsCmd>(
                    &AsParticles( renderable ) );
        };
        world.Visit<const ParticleComponent>(
            [&]( Entity, const ParticleComponent& component ) { refresh( component ); } );
        for ( const auto& [renderable, orphan] : m_orphans )
            refresh( orphan );
    }

    bool IsInOctree() const override { return false; }

    void FindVisible( World& world, const ViewQuery& query, std::span<const Entity>,
        Vector<const RenderableComponent*>& found ) const override
    {
        if ( query.isShadowView )
            return;
        std::mutex mutex; // for what has been found, whose order does not matter
        VisitSlicesParallel( world.GetStore(), world.GetSignature<ParticleComponent>(), cEffectsPerSearch,
            [&]( const GroupSlice& slice )
            {
                thread_local Vector<const RenderableComponent*> seen;
                seen.clear();
                slice.ForEach<const ParticleComponent>(
                    [&]( Entity ent, const ParticleComponent& component )
                    {
                        if ( IsSeen( world, query, ent, component ) )
                            seen.push_back( &component );
                    } );
                const std::lock_guard lock( mutex );
                found.insert( found.end(), seen.begin(), seen.end() );
            } );
    }

    /// Orphans go on wherever they are, or they would never end.
    void AddUnseen( const ExtractionContext&, Vector<const RenderableComponent*>& found ) override
    {
        for ( const auto& [renderable, orphan] : m_orphans )
            found.push_back( &orphan );
    }

    void ExtractRenderablesData( std::span<FrameNode> nodes, const ExtractionContext& context ) override
    {
        for ( FrameNode& node : nodes )
            if ( const auto orphan = m_orphans.find( node.m_renderable ); orphan != m_orphans.end() )
                ExtractConstants( node, &orphan->second, Math::Transform(), context.state.nodes.GetArena() );
            else
                RenderableKind::ExtractRenderablesData( { &node, 1 }, context );
    }

    void ConsumeGraphicsFrame(
        GraphicsLogicState& state, std::span<SynchronizableRenderable* const> ) override
    {
        const ProfilerScope zone( "ParticleConsumeGraphicsFrame" );
        // Those without a node stand still, and none of them is about to end.
        const std::span<const FrameNode> nodes = state.nodes.GetGroup( RT_PARTICLE );
        for ( const FrameNode& node : nodes )
        {
            ParticleRenderable& particles = AsParticles( node.m_renderable );
            particles.GetCameras().clear();
            if ( particles.HasParticleSystem() && particles.IsStopRequested() && particles.IsSystemStopped() )
                particles.Release();
        }
        for ( CameraSceneInfo& camera : state.cameras )
            FindSeen( camera, nodes );
    }

    void FramePrepare( std::span<FrameNode> nodes, std::span<const FramePreparePair> pairs,
        ConcurrentPageAllocator& memory, const FrameBlendInfo& blend ) override
    {
        const ProfilerScope zone( "ParticleRenderablePrepare" );
        RunInParallel(
            nodes.size(),
            [&]( std::size_t index )
            {
                ParticleRenderable& particles = AsParticles( nodes[index].m_renderable );
                particles.SetTransform(
                    WriteParticleFrameConstants( pairs[index], nodes[index], memory, blend.blend ),
                    nodes[index].isTeleported );
                particles.Update( blend );
                particles.PrepareFrame();
            },
            int( nodes.size() / cEffectsPerWorker ) );
    }

protected:
    void BeforeExtraction( ParticleComponent& component, const ExtractionContext& context ) override
    {
        if ( AsParticles( component.GetRenderable() ).ConsumeHiding() )
            component.RequestTeleport();
        RenderableKind::BeforeExtraction( component, context );
    }

private:
    static bool IsSeen( World& world, const ViewQuery& query, Entity ent, const ParticleComponent& component )
    {
        if ( !component.GetRenderable() )
            return false;
        ParticleRenderable& particles = AsParticles( component.GetRenderable() );
        if ( !( component.GetFlags() & RF_VISIBLE ) || !component.GetVisibilityMask() )
            particles.NoteHiding();
        if ( !query.Accepts( component ) )
            return false;
        const Optional<float> radius = particles.GetCullingRadius();
        const auto* const transform =
            radius ? world.GetStore().GetComponent<const TransformComponent>( ent ) : nullptr;
        return !transform ||
               query.frustum.CanSee( Math::Sphere{ *radius + cCullingMargin, transform->world.position } ) ||
               particles.IsDueUnseen();
    }

    static void FindSeen( CameraSceneInfo& camera, std::span<const FrameNode> nodes )
    {
        const Math::Frustum frustum = camera.view.GetFrustum();
        const ParticleCore::CameraInfo info{ camera.nameId.GetStringHash(), camera.view.position,
            RotateVector( camera.view.orientation, { 0, 0, -1 } ) };
        for ( const FrameNode& node : nodes )
        {
            ParticleRenderable& particles = AsParticles( node.m_renderable );
            if ( !particles.HasParticleSystem() || !( particles.m_visibilityMask & camera.cameraBit ) )
                continue;
            // Where it is about to be: it may be new, or have stood still out of view.
            Math::Sphere bounds = particles.GetBoundingSphere();
            if ( !particles.IsStopRequested() )
                bounds.center = node.GetConstants()[0].GetElements<Math::Transform>()[0].position;
            if ( !frustum.CanSee( bounds ) )
                continue;
            particles.GetCameras().push_back( info );
            camera.visible.push_back( { &particles, nullptr, RT_PARTICLE } );
        }
    }

    /// The components of effects that play out. They keep their renderables.
    UnorderedMap<const SynchronizableRenderable*, ParticleComponent> m_orphans;
};

struct ParticleViewer final : OldRenderableViewer
{
    void ViewCollect( ViewQueue& queue, std::span<const VisibleRecord> records ) const override
    {
        for ( const VisibleRecord& record : records )
        {
            const ParticleRenderable& particles = AsParticles( record.renderable );
            for ( const ParticleSubRenderable& part : particles.GetSubRenderables() )
                queue.Add(
                    part, part.GetRenderQueueGroup(), *record.node, particles.GetBoundingSphere().center );
        }
    }
};

const bool s_filed =
    FileRenderableKind<ParticleRenderableKind>() && FileRenderableViewer<RT_PARTICLE, ParticleViewer>();

} // namespace

} // namespace Vorl
