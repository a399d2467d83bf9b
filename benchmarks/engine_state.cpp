// needs: pkg_luabind
#include <benchmark/benchmark.h>
#include <lua.hpp>

#include <vorl/reflection/TypeBuilder.h>
#include <vorl/state/LuaStateMachine.h>

namespace Vorl
{
namespace
{

constexpr float cStep = 0.016f;

struct Script
{
    Script()
    {
        GetTypeRegistrar().RunAll( GetTypeRegistry() );
        const auto host = MakeShared<LuaHost>();
        luaL_dostring( host->GetState(),
            "return { age = 0, Sway = function( self, state, seconds ) self.age = self.age + seconds end }" );
        context = LuaObject( host, "benchmark" );
    }

    LuaObject context;
};

void ExecuteCallback( benchmark::State& state )
{
    LuaState swaying( Script().context, "swaying" );
    swaying.onExecute.callbackName = "Sway";
    for ( auto _ : state )
        swaying.OnExecute( cStep );
}

// The measure: at most twice this.
void BareCall( benchmark::State& state )
{
    const Script script;
    lua_State* const lua = script.context.GetState();
    script.context.Get( "Sway" ).Push();
    script.context.Push();
    for ( auto _ : state )
    {
        lua_pushvalue( lua, 1 );
        lua_pushvalue( lua, 2 );
        lua_pushvalue( lua, 2 );
        lua_pushnumber( lua, cStep );
        lua_pcall( lua, 3, 0, 0 );
    }
}

BENCHMARK( ExecuteCallback );
BENCHMARK( BareCall );

} // namespace
} // namespace Vorl
