#include <vorl/world/EventDispatchSystem.h>

#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/report/Message.h>
#include <vorl/serialization/SerializeNeeded.h>
#include <vorl/world/ComponentEvents.h>
#include <vorl/world/World.h>

// A saved bus: the number of events, then of each the hash of its type, its address if the bus has such, its delay and
// the event itself. In a binary archive, how the events are stored is checked. A ComponentRemovedEvent has the hash of
// the component's type in place of its id, which is another in each world.

namespace Vorl
{

namespace
{

template<class Bus>
constexpr bool cIsAddressable = std::is_same_v<typename Bus::Address, Entity>;

bool IsEntityEvent( const Type& type )
{
    return type.GetBaseType() && type.GetBaseType()->GetHash() == GetTypeHash<EntityEventBase>();
}

bool IsSaveable( const Type& type )
{
    return IsEntityEvent( type ) && !( type.GetFlags() & TF_NO_LAYOUT_CHECK ) &&
           type.GetHash() != GetTypeHash<ComponentCreatedEvent>(); // loading announces every component anew
}

void LogIfUnfit( const Type* type )
{
    if ( !IsLoggingEnabled() )
        return;
    if ( !type )
        LogWithLocation( "SaveAddressableEventBus: event with no reflection" );
    else if ( !IsEntityEvent( *type ) )
        LogWithLocation( Message( "SaveAddressableEventBus: invalid event inheritance  ", type->GetName() ) );
}

/// What is stored in front of an event.
template<class Bus>
struct Envelope
{
    std::uint32_t typeId = 0;
    typename Bus::Address address;
    float delay = 0;

    void Serialize( SerializationArchive& archive )
    {
        SerializeNeeded( archive, typeId );
        if constexpr ( cIsAddressable<Bus> )
        {
            int id = int( address.GetId() );
            SerializeNeeded( archive, id );
            address = Entity( std::uint32_t( id ) );
        }
        SerializeNeeded( archive, delay );
    }
};

void SaveEvent( SerializationArchive& archive, const Type& type, const void* event, const EcsBase& store )
{
    if ( type.GetHash() != GetTypeHash<ComponentRemovedEvent>() )
        return SerializeNeeded( archive, type, type.GetName(), const_cast<void*>( event ) );
    ComponentRemovedEvent removal = *static_cast<const ComponentRemovedEvent*>( event );
    const ComponentManagerBase* const manager = store.GetComponentManager( removal.componentId );
    removal.componentId = int( manager ? manager->m_typeHash : TypeHash::None );
    SerializeNeeded( archive, removal );
}

/// False, with a report, when a loaded event means nothing in this store.
bool TakeIn( const Type& type, void* event, const EcsBase& store )
{
    if ( type.GetHash() != GetTypeHash<ComponentRemovedEvent>() )
        return true;
    int& component = static_cast<ComponentRemovedEvent*>( event )->componentId;
    const ComponentManagerBase* const manager = store.FindComponentManager( TypeHash( component ) );
    if ( manager )
        component = manager->m_componentId;
    else
        Assert( Message( "A saved `ComponentRemovedEvent` is lost: no component has the type hash ",
            std::uint32_t( component ) ) );
    return manager;
}

template<class Bus>
void SaveEventBus( SerializationArchive& archive, const Bus& bus, const EcsBase& store )
{
    int count = 0;
    Vector<const Type*> types;
    bus.VisitEvents(
        [&]( TypeHash id, const auto&, const void*, float )
        {
            const Type* const type = GetTypeRegistry().FindType( id );
            if ( type && IsSaveable( *type ) && ++count && std::ranges::count( types, type ) == 0 )
                types.push_back( type );
            if constexpr ( cIsAddressable<Bus> )
                LogIfUnfit( type );
        } );
    SerializeNeeded( archive, count );
    const auto saveEvent = [&]( TypeHash id, const auto& address, const void* event, float delay )
    {
        const Type* const type = GetTypeRegistry().FindType( id );
        if ( !type || !IsSaveable( *type ) )
            return;
        Envelope<Bus>{ std::uint32_t( id ), address, delay }.Serialize( archive );
        SaveEvent( archive, *type, event, store );
    };
    archive.SerializeChecked( [&] { bus.VisitEvents( saveEvent ); }, std::move( types ) );
}

/// The type of a saved event; null, with a report, when it cannot be sent again.
template<class Bus>
const Type* FindLoadableType( TypeHash id, const Bus& bus )
{
    const Type* const eventType = GetTypeRegistry().FindType( id );
    VORL_ASSERT( eventType );
    if ( !eventType )
        return nullptr;
    if ( !IsSaveable( *eventType ) || !eventType->GetOperations().constructible )
        Assert( Message( "A `", eventType->GetName(), "` is no event that can be loaded" ) );
    else if ( !bus.HasQueue( id ) )
        Assert( Message( "A saved `", eventType->GetName(), "` is lost: file its type with FileEvents" ) );
    else
        return eventType;
    return nullptr;
}

/// False, with a report, when some of the events could not be read.
template<class Bus>
bool LoadEventBus( SerializationArchive& archive, Bus& bus, const EcsBase& store )
{
    int count = 0;
    SerializeNeeded( archive, count );
    if ( count < 0 )
        archive.Fail( "a negative number of events" );
    bool areWhole = true;
    const auto loadEvent = [&]
    {
        Envelope<Bus> envelope;
        envelope.Serialize( archive );
        const Type* const type = FindLoadableType( TypeHash( envelope.typeId ), bus );
        if ( !type )
            return archive.SkipValue();
        const ReflectedPtr event = CreateObject( *type );
        const SalvageScope reading( archive ); // so that the next event can be read in any case
        if ( !SerializeNext( archive, *type, event.get() ) || !reading.IsWhole() )
            areWhole = false;
        else if ( !TakeIn( *type, event.get(), store ) )
            return;
        else if ( envelope.delay < 0 || envelope.delay > 0 )
            bus.SendDelayedById( type->GetHash(), event.get(), envelope.delay, envelope.address );
        else
            bus.SendById( type->GetHash(), event.get(), envelope.address );
    };
    const auto loadEvents = [&]
    {
        for ( ; count > 0; --count )
            loadEvent();
    };
    archive.SerializeChecked( loadEvents );
    return areWhole;
}

} // namespace

void EventDispatchSystem::Update( float deltaTime )
{
    UpdateEventBuses( *m_eventBusSet, deltaTime );
}

void EventDispatchSystem::Load( SerializationArchive& archive )
{
    const bool isSystemBusWhole = LoadEventBus( archive, m_eventBusSet->m_systemBus, GetWorld().GetStore() );
    if ( !LoadEventBus( archive, m_eventBusSet->m_entityBus, GetWorld().GetStore() ) || !isSystemBusWhole )
        archive.Fail( "not all events could be read" );
}

void EventDispatchSystem::Save( SerializationArchive& archive )
{
    SaveEventBus( archive, m_eventBusSet->m_systemBus, GetWorld().GetStore() );
    SaveEventBus( archive, m_eventBusSet->m_entityBus, GetWorld().GetStore() );
}

void EventDispatchSystem::Describe( TypeBuilder<EventDispatchSystem>& type )
{
    type.Base<System>();
}

static const bool s_filed = FileTypes<EventDispatchSystem>();

} // namespace Vorl
