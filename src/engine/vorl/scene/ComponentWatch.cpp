#include <vorl/scene/ComponentWatch.h>

#include <vorl/entity/Ecs.h>

namespace Vorl
{

static ComponentManagerBase& GetManager( const Ecs& store, int componentId )
{
    ComponentManagerBase* const manager = store.GetComponentManager( componentId );
    if ( !manager )
        VORL_ABORT( "The component of a renderable kind is not served: name it in FileComponents" );
    return *manager;
}

ComponentWatch::ComponentWatch( Ecs& store, int componentId, const Callback& onAdded, Callback onRemoved )
    : m_store( store )
    , m_manager( GetManager( store, componentId ) )
    , m_addedId( m_manager.m_createdCallbacks.Add( onAdded ) )
    , m_removedId( m_manager.m_removedCallbacks.Add( std::move( onRemoved ) ) )
{
    VisitAll( onAdded );
}

ComponentWatch::~ComponentWatch()
{
    m_manager.m_createdCallbacks.Remove( m_addedId );
    m_manager.m_removedCallbacks.Remove( m_removedId );
}

void ComponentWatch::VisitAll( const Callback& function ) const
{
    const int id = m_manager.m_componentId;
    m_store.VisitStorageGroups( ComponentMask().Set( id ), {},
        [&]( DefaultEcsGroup& group )
        {
            for ( int slot = 0; slot < group.GetEntityCount(); ++slot )
                function( group.GetEntity( slot ), group.Get( slot, id ) );
        } );
}

} // namespace Vorl
