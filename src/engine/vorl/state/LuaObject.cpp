#include <vorl/state/LuaObject.h>

#include <algorithm>
#include <cctype>

#include <lua.hpp>

#include <vorl/base/OutsideText.h>
#include <vorl/base/RunningScript.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/script/LuaRegistry.h>

namespace Vorl
{

static constexpr char cGoneMetatable[] = "Vorl.Gone";

static int IndexWhatIsGone( lua_State* state )
{
    return luaL_error( state, "the object is gone" );
}

LuaObject::LuaObject( SharedPtr<LuaHost> host, IdString scriptName )
    : m_value( MakeShared<Value>() )
    , m_scriptName( scriptName )
{
    const LuaHost::Work work( *host, false );
    m_value->reference = luaL_ref( host->GetState(), LUA_REGISTRYINDEX );
    m_value->host = std::move( host );
}

// A lent value is finalized at once. The binding library knows its objects by their metatable, so with another
// one nothing reaches what is left of it.
LuaObject::Value::~Value()
{
    const LuaHost::Work work( *host, false );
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
            lua_pushboolean( state, false );
            lua_setfield( state, -2, "__metatable" );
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
    LuaHost& host = *m_value->host;
    const LuaHost::Work work( host, true );
    const bool hasSucceeded = lua_pcall( GetState(), argumentCount, resultCount, -argumentCount - 2 ) == 0;
    if ( !hasSucceeded )
        ReportError();
    host.RelieveShortage(); // also after one that has caught the error
    return hasSucceeded;
}

/// The script and line with which Lua begins the text of an error. One without, whose text may be another each time,
/// has them in its stack trace; or else its first line counts.
static UtfStringView GetPlace( UtfStringView text )
{
    const auto isDigit = []( unsigned char character ) { return std::isdigit( character ) != 0; };
    for ( UtfStringView rest = text; !rest.empty(); )
    {
        const UtfStringView line = rest.substr( 0, rest.find( '\n' ) );
        rest.remove_prefix( std::min( line.size() + 1, rest.size() ) );
        const std::size_t number = line.find( ':' ) + 1;
        std::size_t end = number;
        while ( number > 0 && end < line.size() && isDigit( line[end] ) )
            ++end;
        if ( end > number && end < line.size() && line[end] == ':' )
            return line.substr( 0, end );
    }
    return text.substr( 0, text.find( '\n' ) );
}

void LuaObject::ReportError() const
{
    const char* const raw = lua_tostring( GetState(), -1 );
    const UtfStringView text = raw ? raw : "an error without a text";
    if ( !m_value->host->IsNewError( m_scriptName, GetPlace( text ) ) )
        return;
    UtfString clean;
    for ( std::size_t begin = 0; begin <= text.size(); )
    {
        const std::size_t end = std::min( text.find( '\n', begin ), text.size() );
        clean.append( begin > 0 ? "\n" : "" );
        clean.append( WithoutControlCharacters( text.substr( begin, end - begin ) ) );
        begin = end + 1;
    }
    Assert( Message( "[LUA]: ", m_scriptName.GetString(), ": ", clean ) );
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
    const LuaHost::Work work( *m_value->host, false );
    GetLuaRegistry().FindGetter( type )( GetState(), object );
    const LuaObject lent = TakeTop();
    lent.m_value->isLent = true;
    return lent;
}

void LuaObject::ReportOnce( UtfStringView text ) const
{
    if ( m_value && m_value->host->IsNewError( m_scriptName, text ) )
        Assert( Message( text ) );
}

void LuaObject::LogOnce( UtfStringView text ) const
{
    if ( IsLoggingEnabled() && m_value && m_value->host->IsNewError( m_scriptName, text ) )
        LogWithLocation(
            Message( "[LUA]: ", m_scriptName.GetString(), ": ", WithoutControlCharacters( text ).View() ) );
}

void LuaObject::Describe( TypeBuilder<LuaObject>& type )
{
    type.RestIsRunTime().Field( "script_name", &LuaObject::m_scriptName );
}

static const bool s_filed = FileTypes<LuaObject>();

} // namespace Vorl
