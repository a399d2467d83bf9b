#include <vorl/world/ComponentEvents.h>

#include <gtest/gtest.h>
#include <lua.hpp>

#include <vorl/reflection/TypeName.h>
#include <vorl/script/LuaRegistry.h>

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

} // namespace
} // namespace Vorl
