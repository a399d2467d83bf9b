#include <vorl/state/LuaObject.h>

#include <lua.hpp>

#include <vorl/base/RunningScript.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/script/LuaRegistry.h>

namespace Vorl
{

static constexpr char cGoneMetatable[] = "Vorl.Gone";
static constexpr int cErrorHandlerKey = -3; // references are positive, or -1 and -2

static int AddStackTrace( lua_State* state )
{
    luaL_traceback( state, state, lua_tostring( state, 1 ), 1 );
    return 1;
}

// The binding library asks every object that it collects for a finalizer.
static int IndexWhatIsGone( lua_State* state )
{
    const bool isCollected = UtfStringView( luaL_optstring( state, 2, "" ) ) == "__finalize";
    return isCollected ? 0 : luaL_error( state, "the object is gone" );
}

LuaHost::LuaHost()
    : m_state( luaL_newstate() )
{
    luaL_openlibs( m_state );
    GetLuaRegistry().BindClasses( m_state );
    lua_settop( m_state, 0 );
    lua_pushcfunction( m_state, &AddStackTrace );
    lua_rawseti( m_state, LUA_REGISTRYINDEX, cErrorHandlerKey );
}

LuaHost::~LuaHost()
{
    lua_close( m_state );
}

/// Answers its place on the stack.
static int PushErrorHandler( lua_State* state )
{
    lua_rawgeti( state, LUA_REGISTRYINDEX, cErrorHandlerKey );
    return lua_gettop( state );
}

LuaObject::LuaObject( SharedPtr<LuaHost> host, IdString scriptName )
    : m_value( MakeShared<Value>() )
    , m_scriptName( scriptName )
{
    m_value->reference = luaL_ref( host->GetState(), LUA_REGISTRYINDEX );
    m_value->host = std::move( host );
}

// The binding library knows its objects by their metatable, so with another one nothing reaches the pointer.
LuaObject::Value::~Value()
{
    lua_State* const state = host->GetState();
    if ( isLent )
    {
        lua_rawgeti( state, LUA_REGISTRYINDEX, reference );
        if ( luaL_newmetatable( state, cGoneMetatable ) )
        {
            lua_pushcfunction( state, &IndexWhatIsGone );
            lua_setfield( state, -2, "__index" );
            if ( luaL_getmetafield( state, -2, "__gc" ) )
                lua_setfield( state, -2, "__gc" );
        }
        lua_setmetatable( state, -2 );
        lua_pop( state, 1 );
    }
    luaL_unref( state, LUA_REGISTRYINDEX, reference );
}

LuaObject::operator bool() const
{
    return m_value && m_value->reference != LUA_REFNIL;
}

void LuaObject::Push() const
{
    if ( *this )
        lua_rawgeti( GetState(), LUA_REGISTRYINDEX, m_value->reference );
    else
        lua_pushnil( GetState() );
}

bool LuaObject::CallPushed( int handler, int resultCount ) const
{
    lua_State* const state = GetState();
    const RunningScript running( m_scriptName );
    if ( lua_pcall( state, lua_gettop( state ) - handler - 1, resultCount, handler ) == 0 )
        return true;
    const char* const text = lua_tostring( state, -1 );
    Assert( Message( "[LUA]: ", m_scriptName.GetString(), ": ", text ? text : "an error without a text" ) );
    return false;
}

LuaObject LuaObject::Get( const char* key ) const
{
    if ( !*this )
        return {};
    lua_State* const state = GetState();
    const int handler = PushErrorHandler( state );
    lua_pushcfunction( state,
        []( lua_State* called )
        {
            lua_gettable( called, 1 );
            return 1;
        } );
    Push();
    lua_pushstring( state, key );
    const LuaObject entry = CallPushed( handler, 1 ) ? TakeTop() : LuaObject();
    lua_settop( state, handler - 1 );
    return entry;
}

bool LuaObject::Call( const LuaObject& self, const LuaObject& argument, Optional<float> number ) const
{
    lua_State* const state = GetState();
    const int handler = PushErrorHandler( state );
    Push();
    self.Push();
    if ( argument )
        argument.Push();
    if ( number )
        lua_pushnumber( state, *number );
    const bool hasSucceeded = CallPushed( handler, 0 );
    lua_settop( state, handler - 1 );
    return hasSucceeded;
}

LuaObject LuaObject::Lend( TypeHash type, void* object ) const
{
    GetLuaRegistry().FindGetter( type )( GetState(), object );
    const LuaObject lent = TakeTop();
    lent.m_value->isLent = true;
    return lent;
}

void LuaObject::Describe( TypeBuilder<LuaObject>& type )
{
    type.RestIsRunTime().Field( "script_name", &LuaObject::m_scriptName );
}

static const bool s_filed = FileTypes<LuaObject>();

} // namespace Vorl
