#include <vorl/scene/OctreeSystem.h>

#include <vorl/base/SmallVector.h>
#include <vorl/component/BoundsComponent.h>
#include <vorl/scene/GraphicsScene.h>
#include <vorl/scene/PosedBounds.h>
#include <vorl/world/RunInParallel.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

/// So many pages of components are worth a worker.
static constexpr std::size_t cPagesPerWorker = 8;

OctreeSystem::OctreeSystem( SharedPtr<GraphicsScene> scene )
    : m_scene( std::move( scene ) )
{
}

void OctreeSystem::Init( World& world )
{
    for ( const RenderableFunctionTable* kind : m_scene->GetFunctionTables() )
        if ( kind->IsInOctree() )
            WatchComponents( kind->GetComponentId( world ), kind->GetType() );
    SetAccess( {}, m_shown | world.GetSignature<TransformComponent, SkeletonComponent, BoundsComponent>() );
}

void OctreeSystem::WatchComponents( int componentId, RenderableType type )
{
    const auto add = [this, type]( Entity ent, void* )
    {
        if ( ent.GetIndex() >= m_kindsOfEntity.size() )
            m_kindsOfEntity.resize( ent.GetIndex() + 1 );
        m_kindsOfEntity[ent.GetIndex()] |= 1 << type;
        m_tree.Add( ent );
    };
    const auto remove = [this, type]( Entity ent, void* )
    {
        if ( ent.GetIndex() < m_kindsOfEntity.size() &&
             !( m_kindsOfEntity[ent.GetIndex()] &= ~( 1 << type ) ) )
            m_tree.Remove( ent );
    };
    m_shown.Set( componentId );
    m_watches[type].emplace( GetWorld().GetStore(), componentId, add, remove );
}

void OctreeSystem::Deinit()
{
    for ( Optional<ComponentWatch>& watch : m_watches )
        watch.reset();
}

void OctreeSystem::Update( float )
{
    m_pages.clear();
    ComponentMask done;
    ForEachSetBit( m_shown,
        [&]( int componentId )
        {
            GetWorld().GetStore().VisitStorageGroups( ComponentMask().Set( componentId ), done,
                [&]( DefaultEcsGroup& group )
                {
                    for ( int page = 0; page * group.GetEntitiesPerPage() < group.GetEntityCount(); ++page )
                        m_pages.push_back( { &group, page } );
                } );
            done.Set( componentId );
        } );
    RunInParallel(
        m_pages.size(), [this]( std::size_t index ) { UpdateBoxes( m_pages[index] ); },
        int( m_pages.size() / cPagesPerWorker ) );
    m_tree.Update();
}

void OctreeSystem::UpdateBoxes( const Page& page )
{
    const World& world = GetWorld();
    DefaultEcsGroup& group = *page.group;
    const int first = page.index * group.GetEntitiesPerPage();
    const int count = std::min( group.GetEntitiesPerPage(), group.GetEntityCount() - first );

    // What its kinds tell together; nothing if one of them cannot tell.
    SmallVector<Math::Aabb, 128> boxes, more;
    for ( const RenderableFunctionTable* kind : m_scene->GetFunctionTables() )
        if ( const void* const components =
                 kind->IsInOctree() ? group.Get( first, kind->GetComponentId( world ) ) : nullptr )
        {
            auto& target = boxes.empty() ? boxes : more;
            target.assign( count, Math::Aabb() );
            kind->GetBounds( components, { target.data(), target.size() } );
            for ( std::size_t row = 0; row < more.size(); ++row )
                if ( more[row].IsEmpty() )
                    boxes[row] = {};
                else if ( !boxes[row].IsEmpty() )
                    boxes[row].Merge( more[row] );
        }

    const auto* const bounds =
        static_cast<const BoundsComponent*>( group.Get( first, world.GetComponentId<BoundsComponent>() ) );
    const auto* const places = static_cast<const TransformComponent*>(
        group.Get( first, world.GetComponentId<TransformComponent>() ) );
    const auto* const skeletons = static_cast<const SkeletonComponent*>(
        group.Get( first, world.GetComponentId<SkeletonComponent>() ) );
    const auto getBox = [&]( int row )
    {
        if ( bounds && !bounds[row].world_aabb.IsEmpty() )
            return bounds[row].world_aabb;
        Math::Aabb box = places ? TransformAabb( boxes[row], places[row].world ) : boxes[row];
        if ( skeletons && !box.IsEmpty() )
            box.Merge( GetPosedBounds( boxes[row], skeletons[row] ) );
        return box;
    };
    for ( int row = 0; row < count; ++row )
        m_tree.SetBox( group.GetEntity( first + row ), getBox( row ) );
}

static const bool s_filed = FilePlainSystems<OctreeSystem>();

} // namespace Vorl
