#include <vorl/world/ComponentObserver.h>

#include <vorl/base/UnorderedMap.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

Detail::ObserverLink::~ObserverLink()
{
    if ( m_world )
        m_world->RemoveListener( *this );
    if ( m_callbacks )
        m_callbacks->Remove( m_callbackId );
}

void Detail::ObserverLink::Connect( const char* observerName, World& world, int componentId,
    Callbacks ComponentManagerBase::*list, Callbacks::Callback callback, std::function<void()> forget )
{
    if ( m_world )
        Abort( Message( "ERROR: ", observerName, " was already initialized!" ) );
    m_world = &world;
    m_componentId = componentId;
    m_forget = std::move( forget );
    world.AddListener( *this );
    const Ecs& store = world.GetStore();
    ComponentManagerBase* const manager = store.GetComponentManager( componentId );
    if ( !manager )
        return Assert( Message( "ERROR: ", observerName, " can be used only with registered components!" ) );
    m_callbacks = &( manager->*list );
    m_callbackId = m_callbacks->Add(
        [&store, componentId, callback = std::move( callback )]( Entity ent, void* component )
        {
            // Copies of the store share the manager.
            if ( store.IsAlive( ent ) && store.GetComponent( ent, componentId ) == component )
                callback( ent, component );
        } );
}

void Detail::ObserverLink::RequireConnected( const char* observerName ) const
{
    if ( !m_world )
        Abort( Message( "ERROR: ", observerName, " was not initialized!" ) );
}

void ComponentCreateObserver::Init( World& world, int componentId )
{
    m_link.Connect(
        GetTypeName<ComponentCreateObserver>(), world, componentId, &ComponentManagerBase::m_createdCallbacks,
        [this]( Entity ent, void* ) { m_entities.push_back( ent ); }, [this] { m_entities.clear(); } );
}

void ComponentCreateObserver::Flush( const std::function<void( Entity )>& function )
{
    m_link.RequireConnected( GetTypeName<ComponentCreateObserver>() );
    if ( m_entities.size() > 1 ) // one that got the component, lost it and got it again has only one
    {
        UnorderedSet<Entity> seen;
        const auto isRepeated = [&]( Entity ent ) { return !seen.insert( ent ).second; };
        m_entities.erase(
            std::remove_if( m_entities.begin(), m_entities.end(), isRepeated ), m_entities.end() );
    }
    while ( !m_entities.empty() )
    {
        const Entity ent = std::exchange( m_entities.front(), m_entities.back() );
        m_entities.pop_back();
        if ( m_link.HasComponent( ent ) )
            function( ent );
    }
}

void ComponentRemoveObserver::Init( World& world, int componentId )
{
    m_link.Connect(
        GetTypeName<ComponentRemoveObserver>(), world, componentId, &ComponentManagerBase::m_removedCallbacks,
        [this, manager = world.GetStore().GetComponentManager( componentId )]( Entity ent, void* component )
        {
            Optional<TypeInstanceHolder> copy;
            if ( const Type& type = manager->GetComponentType(); type.GetOperations().copyable )
                copy.emplace( CloneObject( type, component ) );
            m_entities.push_back( ent );
            m_copies.push_back( std::move( copy ) );
        },
        [this]
        {
            m_entities.clear();
            m_copies.clear();
        } );
    m_componentId = componentId;
}

void ComponentRemoveObserver::FlushCopies(
    TypeHash type, const std::function<void( Entity, const void* )>& function )
{
    m_link.RequireConnected( GetTypeName<ComponentRemoveObserver>() );

    // What has been handed on is forgotten also when the function throws.
    struct Done
    {
        ~Done()
        {
            observer.m_entities.erase( observer.m_entities.begin(), observer.m_entities.begin() + count );
            observer.m_copies.erase( observer.m_copies.begin(), observer.m_copies.begin() + count );
        }

        ComponentRemoveObserver& observer;
        std::size_t count = 0;
    } done{ *this };

    while ( done.count < m_entities.size() )
    {
        const std::size_t index = done.count++;
        const Optional<TypeInstanceHolder> copy = std::move( m_copies[index] );
        const bool isOfObservedType = !copy || copy->GetHash() == type;
        VORL_ASSERT( isOfObservedType );
        function( m_entities[index], copy && isOfObservedType ? copy->Get().value : nullptr );
    }
}

bool ComponentRemoveObserver::Serialize( SerializationArchive& archive, ComponentRemoveObserver& observer )
{
    const Type& type = *GetTypeRegistry().GetType<ComponentRemoveObserver>();
    if ( !archive.IsLoading() )
    {
        archive.SerializeFields( type, &observer );
        return true;
    }
    // The id is that of the world that saved it.
    ComponentRemoveObserver read;
    archive.SerializeFields( type, &read );
    observer.m_entities = std::move( read.m_entities );
    observer.m_copies.clear();
    observer.m_copies.resize( observer.m_entities.size() );
    return true;
}

void ComponentRemoveObserver::Describe( TypeBuilder<ComponentRemoveObserver>& type )
{
    type.Field( "entities_remove_vec", &ComponentRemoveObserver::m_entities );
    type.Field( "component_id", &ComponentRemoveObserver::m_componentId );
    type.Serializer<&Serialize>();
}

void ComponentObserver::Describe( TypeBuilder<ComponentObserver>& type )
{
    type.Field( "removed_observer", &ComponentObserver::removed );
    type.RestIsRunTime();
}

static const bool s_filed = FileTypes<ComponentRemoveObserver, ComponentObserver>();

} // namespace Vorl
