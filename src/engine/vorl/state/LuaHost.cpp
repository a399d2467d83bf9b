#include <vorl/state/LuaHost.h>

#include <iterator>
#include <utility>

#include <lua.hpp>

#include <vorl/base/OutsideText.h>
#include <vorl/base/RunningScript.h>
#include <vorl/report/Report.h>
#include <vorl/script/LuaRegistry.h>

namespace Vorl
{

static constexpr std::ptrdiff_t cMaxMemory = 1 << 30;
static constexpr std::ptrdiff_t cMaxStack = 1 << 19;

/// Run once, with what it needs of the engine. Functions that call others back nest on the thread's stack, which
/// Lua itself does not watch. As these wrappers end in a call, errors still name the script's own line.
static constexpr char cPrelude[] = R"(
local CheckStack, Log = ...
local wrap, collect, tostring, select, concat = coroutine.wrap, collectgarbage, tostring, select, table.concat

local function Guard( called )
    return function( ... )
        CheckStack()
        return called( ... )
    end
end

coroutine.resume = Guard( coroutine.resume )
function coroutine.wrap( body ) return Guard( wrap( body ) ) end
string.gsub = Guard( string.gsub )
table.sort = Guard( table.sort )
table.foreach = Guard( table.foreach )
table.foreachi = Guard( table.foreachi )

function print( ... )
    local texts = { ... }
    for i = 1, select( "#", ... ) do
        texts[i] = tostring( texts[i] )
    end
    Log( concat( texts, " " ) )
end

local allowed = { collect = true, count = true, step = true }
function collectgarbage( option, ... )
    if option and not allowed[option] then
        error( "scripts cannot change how memory is collected", 2 )
    end
    return collect( option, ... )
end

for _, name in ipairs{ "jit", "load", "loadstring", "loadfile", "dofile", "newproxy" } do
    _G[name] = nil
end
)";

static int AddStackTrace( lua_State* state )
{
    luaL_traceback( state, state, lua_tostring( state, 1 ), 1 );
    return 1;
}

static int LogText( lua_State* state )
{
    const RunningScript* const script = RunningScript::GetInnermost();
    LogWithLocation( WithoutControlCharacters(
        Message( "[LUA]: ", script ? script->GetName().GetString() : "", ": ", lua_tostring( state, 1 ) )
            .View() )
                         .c_str() );
    return 0;
}

LuaHost::Work::Work( LuaHost& host, bool isScript )
    : m_host( host )
    , m_wasScript( std::exchange( host.m_isScript, isScript ) )
    , m_formerStackStart( host.m_stackStart )
{
    if ( !host.m_stackStart )
        host.m_stackStart = static_cast<char*>( __builtin_frame_address( 0 ) );
}

LuaHost::Work::~Work()
{
    m_host.m_isScript = m_wasScript;
    m_host.m_stackStart = m_formerStackStart;
}

LuaHost::LuaHost()
    : m_state( luaL_newstate() )
{
    OpenLibraries();
    GetLuaRegistry().BindClasses( m_state );
    lua_settop( m_state, 0 );
    lua_pushcfunction( m_state, &AddStackTrace );
    m_errorHandler = luaL_ref( m_state, LUA_REGISTRYINDEX );
    m_allocate = lua_getallocf( m_state, &m_allocateData );
    lua_setallocf( m_state, &AllocateWithLimit, this );
}

// With its own allocator the state frees all its memory at once.
LuaHost::~LuaHost()
{
    lua_setallocf( m_state, m_allocate, m_allocateData );
    lua_close( m_state );
}

// `jit` turns the compiler on.
void LuaHost::OpenLibraries()
{
    for ( const lua_CFunction open :
        { &luaopen_base, &luaopen_table, &luaopen_string, &luaopen_math, &luaopen_bit, &luaopen_jit } )
    {
        lua_pushcfunction( m_state, open );
        lua_call( m_state, 0, 0 );
    }
    luaL_loadbuffer( m_state, cPrelude, std::size( cPrelude ) - 1, "=prelude" );
    lua_pushlightuserdata( m_state, this );
    lua_pushcclosure( m_state, &CheckStack, 1 );
    lua_pushcfunction( m_state, &LogText );
    lua_call( m_state, 2, 0 );
}

void LuaHost::PushErrorHandler() const
{
    lua_rawgeti( m_state, LUA_REGISTRYINDEX, m_errorHandler );
}

bool LuaHost::IsNewError( IdString scriptName, UtfStringView place )
{
    return m_errorPlaces[scriptName.GetStringHash()].insert( StringHash( place ) ).second;
}

void LuaHost::ForgetErrors( IdString scriptName )
{
    m_errorPlaces.erase( scriptName.GetStringHash() );
}

void LuaHost::RelieveShortage()
{
    if ( !m_isShort || Clock::now() < m_nextRelief )
        return;
    const Work work( *this, false );
    lua_gc( m_state, LUA_GCCOLLECT, 0 );
    m_isShort = false;
    m_nextRelief = Clock::now() + std::chrono::seconds( 1 );
}

void* LuaHost::AllocateWithLimit( void* host, void* block, std::size_t oldSize, std::size_t newSize )
{
    LuaHost& self = *static_cast<LuaHost*>( host );
    if ( self.m_isScript && newSize > oldSize &&
         std::ptrdiff_t( newSize - oldSize ) > cMaxMemory - lua_gc( self.m_state, LUA_GCCOUNT, 0 ) * 1024ll )
    {
        self.m_isShort = true;
        return nullptr;
    }
    return self.m_allocate( self.m_allocateData, block, oldSize, newSize );
}

int LuaHost::CheckStack( lua_State* state )
{
    const LuaHost& self = *static_cast<LuaHost*>( lua_touserdata( state, lua_upvalueindex( 1 ) ) );
    if ( self.m_stackStart - static_cast<char*>( __builtin_frame_address( 0 ) ) > cMaxStack )
        luaL_error( state, "stack overflow" );
    return 0;
}

} // namespace Vorl
