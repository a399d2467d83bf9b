#include <vorl/world/ComponentEvents.h>

#include <gtest/gtest.h>
#include <lua.hpp>

#include <vorl/script/LuaRegistry.h>
#include <vorl/serialization/TextSerializer.h>

namespace Vorl
{
namespace
{

TEST( ComponentEvents, TellScriptsTheEntityAndTheComponent )
{
    lua_State* const state = luaL_newstate();
    GetLuaRegistry().BindClasses( state );
    ComponentRemovedEvent event{ { Entity( 70 ), 5 } };
    GetLuaRegistry().FindGetter( GetTypeHash<ComponentRemovedEvent>() )( state, &event );
    lua_setglobal( state, "event" );
    EXPECT_EQ( luaL_dostring( state, "return event:GetEntity(), event:GetComponentId()" ), 0 );
    EXPECT_EQ( lua_tointeger( state, -2 ), 70 );
    EXPECT_EQ( lua_tointeger( state, -1 ), 5 );
    lua_close( state );
}

TEST( ComponentEvents, AreStoredAsWhatHappenedToAnEntity )
{
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    ComponentRemovedEvent event{ { Entity( 70 ), 5 } };
    PTree tree;
    TextSerializer( tree, TextSerializer::Mode::Writing ).SerializeValue( event );
    EXPECT_EQ( tree.GetValue( "ComponentRemovedEvent.argName2", "" ), "5" );
    ComponentRemovedEvent read;
    EXPECT_TRUE( TextSerializer( tree ).SerializeValue( read ) );
    EXPECT_EQ( read.entity, event.entity );
    const Type& type = *GetTypeRegistry().GetType<ComponentRemovedEvent>();
    EXPECT_EQ( type.GetBaseType(), GetTypeRegistry().GetType<EntityEventBase>() );
}

} // namespace
} // namespace Vorl
