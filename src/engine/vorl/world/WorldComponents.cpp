#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/world/FileComponents.h>
#include <vorl/world/World.h>

namespace Vorl
{

void World::ServeFiledComponents()
{
    Vector<ComponentManagerBase*> managers;
    for ( const ComponentRegistration registration : GetFiledComponents() )
    {
        ComponentManagerBase* const manager = registration( m_store );
        if ( !manager )
            continue;
        if ( WorldEventNode* const node = dynamic_cast<WorldEventNode*>( manager ) )
            node->Connect( m_eventBuses );
        AnnounceComponents( *manager );
        managers.push_back( manager );
    }
    for ( ComponentManagerBase* const manager : managers )
        manager->OnRegistered( *this );
}

Entity World::FindSingletonEntity( int componentId ) const
{
    if ( !m_store.GetComponentManager( componentId ) )
        Assert( "IsComponentRegistered< T >()" );
    Entity found;
    int counter = 0;
    m_store.VisitStorageGroups( ComponentMask().Set( componentId ), {},
        [&]( const DefaultEcsGroup& group )
        {
            counter += group.GetEntityCount();
            if ( group.GetEntityCount() > 0 )
                found = group.GetEntity( 0 );
        } );
    VORL_ASSERT( counter <= 1 );
    return found;
}

} // namespace Vorl
