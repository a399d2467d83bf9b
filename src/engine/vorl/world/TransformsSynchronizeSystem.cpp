#include <vorl/world/TransformsSynchronizeSystem.h>

#include <vorl/world/ParentComponent.h>
#include <vorl/world/RunInParallel.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

/// Calls the function with ( int first, int last ) for parts of a range, on several threads if that pays.
template<class Function>
static void ForParts( int count, int partSize, const Function& function )
{
    RunInParallel( ( count + partSize - 1 ) / partSize,
        [&]( std::size_t part )
        {
            const int first = int( part ) * partSize;
            function( first, std::min( first + partSize, count ) );
        } );
}

void TransformsSynchronizeSystem::Init( World& world )
{
    SetAccess(
        world.GetSignature<TransformComponent>(), world.GetSignature<ParentComponent, SkeletonComponent>() );
}

void TransformsSynchronizeSystem::Update( float )
{
    UpdateRoots();
    UpdateChildren();
}

// What is the same as before is not written, so that its pages do not count as changed.
static void StoreWorldTransform(
    Ecs& store, Entity ent, const TransformComponent& transform, const Math::Transform& world )
{
    if ( transform.world != world )
        store.GetComponent<TransformComponent>( ent )->world = world;
}

void TransformsSynchronizeSystem::UpdateRoots()
{
    Ecs& store = GetWorld().GetStore();
    store.VisitStorageGroups( store.BuildComponentSignature<TransformComponent>(),
        store.BuildComponentSignature<ParentComponent>(),
        [&]( DefaultEcsGroup& group )
        {
            ForParts( group.GetPageCount(), 32,
                [&]( int first, int last )
                {
                    group.VisitPages<const TransformComponent>( first, last,
                        [&]( int count, const Entity* entities, const TransformComponent* transforms )
                        {
                            for ( int i = 0; i < count; ++i )
                                StoreWorldTransform( store, entities[i], transforms[i], transforms[i].local );
                        } );
                } );
        } );
}

void TransformsSynchronizeSystem::UpdateChildren()
{
    Ecs& store = GetWorld().GetStore();
    for ( Vector<Child>& level : m_levels )
        level.clear();
    store.Visit<const TransformComponent, const ParentComponent>(
        [&]( Entity ent, const TransformComponent& transform, const ParentComponent& link )
        {
            if ( std::size_t( link.depth ) >= m_levels.size() )
                m_levels.resize( link.depth + 1 );
            m_levels[link.depth].push_back( { ent, &transform, &link } );
        } );
    for ( const Vector<Child>& level : m_levels )
        ForParts( int( level.size() ), 2000,
            [&]( int first, int last )
            {
                for ( int i = first; i < last; ++i )
                {
                    const Child& child = level.data()[i];
                    const Optional<Math::Transform> parent = FindParentTransform( store, *child.link );
                    const Math::Transform& local = child.transform->local;
                    StoreWorldTransform( store, child.ent, *child.transform,
                        parent ? Math::Transform::Combine( *parent, local ) : local );
                }
            } );
}

} // namespace Vorl
