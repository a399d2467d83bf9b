// needs: engine_component engine_world pkg_luabind zar_vfs
#include <benchmark/benchmark.h>
#include <lua.hpp>

#include <vorl/component/DatabaseComponent.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/state/StateMachineSystem.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>
#include <vorl/world/World.h>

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

// A frame of 10,000 characters with the sample game's script, on one thread.
void Characters( benchmark::State& state )
{
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    Vfs vfs;
    vfs.AddAndWait( VfsMountRequest{
        .mounts = { { "", MakeShared<DiskArchive>( SOURCES "samples/game/data/player/" ) } } } );
    ResourceManager::Instance()->Initialize( &vfs );
    {
        World world;
        world.AddSystem<StateMachineSystem>();
        for ( int i = 0; i < 10000; ++i )
            world.AddComponent( world.CreateEntity(), StateMachineComponent( "player" ) );
        for ( int i = 0; i < 60; ++i )
            world.Update( cStep, GetInlineExecutor() );
        for ( auto _ : state )
            world.Update( cStep, GetInlineExecutor() );
    }
    ResourceManager::Instance()->Shutdown();
}

BENCHMARK( Characters )->Unit( benchmark::kMillisecond );
BENCHMARK( ExecuteCallback );
BENCHMARK( BareCall );

} // namespace
} // namespace Vorl
