#include <vorl/world/ComponentEvents.h>

#include <vorl/event/EntityEventQueueRegistry.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/script/LuaBinding.h>

namespace Vorl
{

template<class Event>
static std::uint32_t GetEntity( const Event& event )
{
    return event.entity.GetId();
}

template<class Event>
static int GetComponentId( const Event& event )
{
    return event.componentId;
}

template<class Event>
static void BindEvent( lua_State* state )
{
    luabind::module( state )[luabind::class_<Event>( GetTypeName<Event>() )
                                 .def( "GetEntity", &GetEntity<Event> )
                                 .def( "GetComponentId", &GetComponentId<Event> )];
}

template<>
void BindToLua<ComponentCreatedEvent>( lua_State* state )
{
    BindEvent<ComponentCreatedEvent>( state );
}

template<>
void BindToLua<ComponentRemovedEvent>( lua_State* state )
{
    BindEvent<ComponentRemovedEvent>( state );
}

static const bool s_filed = FileTypes<EntityEventBase, ComponentCreatedEvent, ComponentRemovedEvent>() &&
                            FileEvents<ComponentCreatedEvent, ComponentRemovedEvent>() &&
                            RegisterLuaConverters<ComponentCreatedEvent>() &&
                            RegisterLuaConverters<ComponentRemovedEvent>();

} // namespace Vorl
