#include <gmock/gmock.h>
#include <lua.hpp>

#include <support/ReportRecorder.h>
#include <vorl/component/AnimationEvents.h>
#include <vorl/data/Database.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/state/LuaStateMachine.h>

namespace Vorl
{
namespace
{

using testing::HasSubstr;

struct ScriptSandbox : testing::Test
{
    ScriptSandbox()
    {
        GetTypeRegistrar().RunAll( GetTypeRegistry() );
        lua_pushvalue( lua, LUA_GLOBALSINDEX );
        machine.context = globals = LuaObject( host, "stranger" );
        SetGlobal( "machine", &machine );
        SetGlobal( "database", &database );
        SetGlobal( "event", &event );
    }

    template<class T>
    void SetGlobal( const char* name, T* object )
    {
        lent.push_back( globals.Lend( GetTypeHash<T>(), object ) );
        lent.back().Push();
        lua_setglobal( lua, name );
    }

    /// What a chunk returns, as text, or its error.
    std::string Run( const std::string& chunk )
    {
        const std::string text = "result = nil\nlocal function Attack() " + chunk +
                                 "\nend\nresult = tostring( ( select( 2, pcall( Attack ) ) ) )";
        if ( luaL_loadstring( lua, text.c_str() ) )
        {
            const std::string error = lua_tostring( lua, -1 );
            lua_pop( lua, 1 );
            return error;
        }
        globals.TakeTop().Call( globals, {} );
        lua_getglobal( lua, "result" );
        const char* const result = lua_tostring( lua, -1 );
        lua_pop( lua, 1 );
        return result ? result : "";
    }

    ReportRecorder reports;
    SharedPtr<LuaHost> host = MakeShared<LuaHost>();
    lua_State* const lua = host->GetState();
    Database database;
    LuaStateMachine machine;
    AnimationMarkerReached event{ {}, "marker", "", "", "" };
    LuaObject globals;
    std::vector<LuaObject> lent;
};

/// Each case is a way to run, read or write what is not the script's, or to end the game.
TEST_F( ScriptSandbox, HasNoWayOut )
{
    const std::pair<const char*, const char*> cases[] = {
        { "local unsafe = {} for _, name in ipairs{ 'os', 'io', 'debug', 'package', 'require', 'module', "
          "'ffi', 'jit', "
          "'load', 'loadstring', 'loadfile', 'dofile', 'newproxy', 'class', 'property', 'super' } do "
          "unsafe[#unsafe + 1] = _G[name] and name end return 'unsafe: ' .. table.concat( unsafe, ' ' ) .. "
          "'.'",
            "unsafe: ." },
        { "local x = 1LL return _G.ffi", "nil" }, { "return getmetatable( 1LL )", "ffi" },
        { "return getmetatable( machine )", "false" }, { "return getmetatable( Database )", "false" },
        { "return Database()", "attempt to call" },
        { "return Database.GetInt( Database, 'x' )", "no static" },
        { "return database.GetInt( machine, 'x' )", "No matching overload" },
        { "return event.GetMarkerName( Database )", "expected" },
        { "return event.GetMarkerName( 1LL )", "expected" },
        { "IdString.__finalize = error; for i = 1, 1e5 do event:GetMarkerName() end return 'fine'", "fine" },
        { "local function f() ( 'x' ):gsub( 'x', f ) end f()", "stack overflow" },
        { "local n = 0 local function f() n = n + 1 pcall( coroutine.wrap( f ) ) end f() return n > 99",
            "true" },
        { "local n = 0 local function f() n = n + 1 coroutine.resume( coroutine.create( f ) ) end f() return "
          "n > 99",
            "true" },
        { "local function f() table.sort( { 1, 2 }, f ) end f()", "stack overflow" },
        { "local t = {} setmetatable( t, { __tostring = function() return ( '%s' ):format( t ) end } ) "
          "print( t )",
            "stack overflow" },
        { "return #( 'x' ):rep( 1.5e9 )", "not enough memory" },
        { "return collectgarbage( 'stop' )", "cannot change" },
        { "return collectgarbage( 'count' ) > 0", "true" } };
    for ( const auto& [attack, outcome] : cases )
        EXPECT_THAT( Run( attack ), HasSubstr( outcome ) ) << attack;
}

// Left to itself, the collector waits for twice as much as it found in use.
TEST_F( ScriptSandbox, HasMemoryAgainWhenWhatUsedItUpIsGone )
{
    lua_newuserdata( lua, ( 1 << 30 ) - 10'000'000 );
    lua_gc( lua, LUA_GCCOLLECT, 0 );
    lua_pop( lua, 1 );
    const char* const modest = "return #( 'x' ):rep( 1e7 )";
    EXPECT_EQ( Run( modest ), "not enough memory" );
    EXPECT_EQ( Run( modest ), "10000000" );
}

TEST_F( ScriptSandbox, LogsWhatIsPrintedAndWhatFailsWithoutControlCharacters )
{
    reports.TakeLines();
    Run( "print( '\\27[2Jseen', nil, 5 )" );
    EXPECT_THAT( reports.TakeLines(), testing::ElementsAre( "[LUA]: stranger: [2Jseen nil 5" ) );
    luaL_loadstring( lua, "error( 'one\\27[2J\\ntwo' )" );
    globals.TakeTop().Call( globals, {} );
    const Texts errors = reports.TakeAssertions();
    ASSERT_EQ( errors.size(), 1 );
    EXPECT_THAT(
        errors[0], testing::AllOf( HasSubstr( "one[2J\ntwo" ), HasSubstr( "\nstack traceback:\n" ) ) );
}

} // namespace
} // namespace Vorl
