#include <vorl/world/TransformsSynchronizeSystem.h>

#include <mutex>

#include <vorl/world/ParentComponent.h>
#include <vorl/world/RunInParallel.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

/// So many transforms are worth a worker.
static constexpr int cGrain = 512;

void TransformsSynchronizeSystem::Init( World& world )
{
    SetAccess(
        world.GetSignature<TransformComponent>(), world.GetSignature<ParentComponent, SkeletonComponent>() );
}

void TransformsSynchronizeSystem::Update( float )
{
    for ( const Vector<Children>& level : UpdateRoots() )
    {
        std::size_t count = 0;
        for ( const Children& children : level )
            count += children.size();
        RunInParallel(
            level.size(), [&]( std::size_t index ) { UpdateChildren( level[index] ); },
            int( count / cGrain ) );
    }
}

// What is the same as before is not written, so that its pages do not count as changed.
static void StoreWorldTransform(
    Ecs& store, Entity ent, const TransformComponent& transform, const Math::Transform& world )
{
    if ( transform.world != world )
        store.GetComponent<TransformComponent>( ent )->world = world;
}

TransformsSynchronizeSystem::Levels TransformsSynchronizeSystem::UpdateRoots()
{
    Levels levels;
    std::mutex mutex; // guards them
    Ecs& store = GetWorld().GetStore();
    const int parentId = store.GetComponentId<ParentComponent>();
    VisitSlicesParallel( store, store.BuildComponentSignature<TransformComponent>(), cGrain,
        [&]( const GroupSlice& slice )
        {
            if ( !slice.group->GetSignature().Test( parentId ) )
                return slice.ForEach<const TransformComponent>(
                    [&]( Entity ent, const TransformComponent& transform )
                    { StoreWorldTransform( store, ent, transform, transform.local ); } );
            Vector<Children> byDepth;
            slice.ForEach<const TransformComponent, const ParentComponent>(
                [&]( Entity ent, const TransformComponent& transform, const ParentComponent& link )
                {
                    if ( std::size_t( link.depth ) >= byDepth.size() )
                        byDepth.resize( link.depth + 1 );
                    byDepth[link.depth].push_back( { ent, &transform, &link } );
                } );
            const std::lock_guard lock( mutex );
            levels.resize( std::max( levels.size(), byDepth.size() ) );
            for ( std::size_t depth = 0; depth < byDepth.size(); ++depth )
                if ( !byDepth[depth].empty() )
                    levels[depth].push_back( std::move( byDepth[depth] ) );
        } );
    return levels;
}

void TransformsSynchronizeSystem::UpdateChildren( const Children& children )
{
    Ecs& store = GetWorld().GetStore();
    for ( const auto& [ent, transform, link] : children )
    {
        const Optional<Math::Transform> parent = FindParentTransform( store, *link );
        StoreWorldTransform( store, ent, *transform,
            parent ? Math::Transform::Combine( *parent, transform->local ) : transform->local );
    }
}

} // namespace Vorl
