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

static int AddStackTrace( lua_State* state )
{
    luaL_traceback( state, state, lua_tostring( state, 1 ), 1 );
    return 1;
}

static int IndexWhatIsGone( lua_State* state )
{
    return luaL_error( state, "the object is gone" );
}

LuaHost::LuaHost()
    : m_state( luaL_newstate() )
{
    luaL_openlibs( m_state );
    GetLuaRegistry().BindClasses( m_state );
    lua_settop( m_state, 0 );
    lua_pushcfunction( m_state, &AddStackTrace );
    m_errorHandler = luaL_ref( m_state, LUA_REGISTRYINDEX );
}

LuaHost::~LuaHost()
{
    lua_close( m_state );
}

void LuaHost::PushErrorHandler() const
{
    lua_rawgeti( m_state, LUA_REGISTRYINDEX, m_errorHandler );
}

LuaObject::LuaObject( SharedPtr<LuaHost> host, IdString scriptName )
    : m_value( MakeShared<Value>() )
    , m_scriptName( scriptName )
{
    m_value->reference = luaL_ref( host->GetState(), LUA_REGISTRYINDEX );
    m_value->host = std::move( host );
}

// A lent value is finalized at once. The binding library knows its objects by their metatable, so with another
// one nothing reaches what is left of it.
LuaObject::Value::~Value()
{
    lua_State* const state = host->GetState();
    if ( isLent )
    {
        lua_rawgeti( state, LUA_REGISTRYINDEX, reference );
        if ( luaL_getmetafield( state, -1, "__gc" ) )
        {
            lua_pushvalue( state, -2 );
            if ( lua_pcall( state, 1, 0, 0 ) != 0 )
                lua_pop( state, 1 );
        }
        if ( luaL_newmetatable( state, cGoneMetatable ) )
        {
            lua_pushcfunction( state, &IndexWhatIsGone );
            lua_setfield( state, -2, "__index" );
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

inline bool LuaObject::CallPushed( int argumentCount, int resultCount ) const
{
    const RunningScript running( m_scriptName );
    if ( lua_pcall( GetState(), argumentCount, resultCount, -argumentCount - 2 ) == 0 )
        return true;
    ReportError();
    return false;
}

void LuaObject::ReportError() const
{
    const char* const text = lua_tostring( GetState(), -1 );
    Assert( Message( "[LUA]: ", m_scriptName.GetString(), ": ", text ? text : "an error without a text" ) );
}

LuaObject LuaObject::Get( const char* key ) const
{
    if ( !*this )
        return {};
    lua_State* const state = GetState();
    const int top = lua_gettop( state );
    m_value->host->PushErrorHandler();
    lua_pushcfunction( state,
        []( lua_State* called )
        {
            lua_gettable( called, 1 );
            return 1;
        } );
    Push();
    lua_pushstring( state, key );
    const LuaObject entry = CallPushed( 2, 1 ) ? TakeTop() : LuaObject();
    lua_settop( state, top );
    return entry;
}

bool LuaObject::Call( const LuaObject& self, const LuaObject& argument, Optional<float> number ) const
{
    lua_State* const state = GetState();
    m_value->host->PushErrorHandler();
    Push();
    self.Push();
    if ( argument )
        argument.Push();
    if ( number )
        lua_pushnumber( state, *number );
    const bool hasSucceeded = CallPushed( 1 + bool( argument ) + bool( number ), 0 );
    lua_pop( state, hasSucceeded ? 1 : 2 );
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
