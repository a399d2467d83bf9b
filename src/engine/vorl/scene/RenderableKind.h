#pragma once

#include <vorl/memory/PagedBlockAllocator.h>
#include <vorl/scene/ConstantSteps.h>
#include <vorl/scene/GraphicsLogicState.h>
#include <vorl/scene/Renderable.h>
#include <vorl/scene/RenderableComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

/// The base of a kind: it has the pool and the search, and extracts and blends lists of constants unless told better.
///
///     struct BeamKind final : RenderableKind<RT_CUSTOM, BeamComponent, BeamRenderable>
///     {
///         using RenderableKind::RenderableKind;
///         void OnAttached( RenderableComponent& component ) override { ... }
///     };
///     static const bool s_filed = FileComponents<BeamComponent>() && FileRenderableKind<BeamKind>();
///
/// A renderable is given the scene if it has a constructor for that. A component tells its box by a member
/// `Math::Aabb GetLocalBounds() const`, if it has one.
template<RenderableType cType, class Component, class ItsRenderable>
class RenderableKind : public RenderableFunctionTable
{
public:
    explicit RenderableKind( GraphicsScene& scene )
        : RenderableFunctionTable( scene )
    {
    }

    ~RenderableKind() override
    {
        m_pool.ForEachBlock( []( void* block ) { std::destroy_at( static_cast<ItsRenderable*>( block ) ); } );
    }

    RenderableType GetType() const final { return cType; }

    int GetComponentId( const World& world ) const final { return world.GetComponentId<Component>(); }

    Component& AsComponent( void* component ) const final { return *static_cast<Component*>( component ); }

    ItsRenderable& CreateRenderable() override
    {
        void* const block = m_pool.Allocate( sizeof( ItsRenderable ) );
        if ( !block )
            throw std::bad_alloc();
        ++m_count;
        if constexpr ( std::is_constructible_v<ItsRenderable, GraphicsScene&> )
            return *::new ( block ) ItsRenderable( GetScene() );
        else
            return *::new ( block ) ItsRenderable();
    }

    void DestroyRenderable( SynchronizableRenderable& renderable ) override
    {
        ItsRenderable* const own = &static_cast<ItsRenderable&>( renderable );
        std::destroy_at( own );
        m_pool.Deallocate( own );
        --m_count;
    }

    std::size_t GetRenderableCount() const final { return m_count; }

    void GetBounds( const void* components, std::span<Math::Aabb> bounds ) const override
    {
        if constexpr ( requires( const Component& component ) { component.GetLocalBounds(); } )
            for ( std::size_t i = 0; i < bounds.size(); ++i )
                bounds[i] = static_cast<const Component*>( components )[i].GetLocalBounds();
    }

    void FindVisible( World& world, const ViewQuery& query, std::span<const Entity> candidates,
        Vector<const RenderableComponent*>& found ) const override
    {
        // All look-ups come first, so that they do not wait for each other's components.
        const std::size_t first = found.size();
        for ( const Entity ent : candidates )
            if ( const auto [component] = world.GetStore().GetComponents<const Component>( ent ); component )
                __builtin_prefetch( found.emplace_back( component ) );
        found.erase(
            std::remove_if( found.begin() + first, found.end(),
                [&]( const RenderableComponent* component ) { return !query.Accepts( *component ); } ),
            found.end() );
    }

    void ExtractRenderablesData( std::span<FrameNode> nodes, const ExtractionContext& context ) override
    {
        for ( FrameNode& node : nodes )
        {
            const auto [component, transform] =
                context.world.GetComponents<Component, const TransformComponent>( node.entity );
            if ( component )
                BeforeExtraction( *component, context );
            ExtractConstants( node, component, GetPlaceToDraw( transform ), context.state.nodes.GetArena() );
        }
    }

    void FramePrepare( std::span<FrameNode> nodes, std::span<const FramePreparePair> pairs,
        ConcurrentPageAllocator& memory, const FrameBlendInfo& blend ) override
    {
        for ( std::size_t i = 0; i < nodes.size(); ++i )
            WriteFrameConstants( pairs[i], nodes[i], memory, blend.blend );
    }

protected:
    /// What the default extraction does first with each component.
    virtual void BeforeExtraction( Component& component, const ExtractionContext& )
    {
        component.Synchronize();
    }

private:
    static constexpr std::size_t cBlocksPerPage = 2048;

    PagedBlockAllocator m_pool{ ConcurrentPageAllocator::RoundUp( sizeof( ItsRenderable ) ), cBlocksPerPage };
    std::atomic<std::size_t> m_count = 0;
};

} // namespace Vorl
