#include <vorl/script/LuaRegistry.h>

#include <algorithm>
#include <span>

#include <cxxabi.h>
#include <luabind/detail/class_registry.hpp>
#include <luabind/detail/object_rep.hpp>
#include <luabind/open.hpp>

#include <vorl/base/Map.h>
#include <vorl/base/SingletonFactory.h>

namespace Vorl
{

/// The compiler's own records know the bases of every class, described or not, so that nobody has to name them.
static int GetDepth( const std::type_info& info )
{
    if ( const auto* single = dynamic_cast<const abi::__si_class_type_info*>( &info ) )
        return GetDepth( *single->__base_type ) + 1;
    int depth = 0;
    if ( const auto* several = dynamic_cast<const abi::__vmi_class_type_info*>( &info ) )
        for ( const auto& base : std::span( several->__base_info, several->__base_count ) )
            depth = std::max( depth, GetDepth( *base.__base_type ) + 1 );
    return depth;
}

void LuaRegistry::AddPusher( TypeHash type, Pusher pusher, const std::type_info& info )
{
    const int depth = GetDepth( info );
    m_pushers.insert(
        std::ranges::upper_bound( m_pushers, depth, {}, &Class::depth ), { type, pusher, depth } );
}

/// Frees an object as the library would, but calls no `__finalize`: that would be script code, in the middle of
/// whatever the engine does when Lua collects its garbage.
static int DestroyObject( lua_State* state )
{
    static_cast<luabind::detail::object_rep*>( lua_touserdata( state, 1 ) )->~object_rep();
    lua_pushnil( state );
    lua_setmetatable( state, 1 );
    return 0;
}

/// Keeps from scripts what the library itself works with, and its classes written in Lua.
static void CloseLibrary( lua_State* state )
{
    const auto* const registry = luabind::detail::class_registry::get_registry( state );
    for ( const int metatable : { registry->cpp_instance(), registry->cpp_class(), registry->lua_class() } )
    {
        lua_rawgeti( state, LUA_REGISTRYINDEX, metatable );
        lua_pushboolean( state, false );
        lua_setfield( state, -2, "__metatable" );
        if ( metatable == registry->cpp_instance() )
        {
            lua_pushcfunction( state, &DestroyObject );
            lua_setfield( state, -2, "__gc" );
        }
        lua_pop( state, 1 );
    }
    for ( const char* const name : { "class", "property", "super" } )
    {
        lua_pushnil( state );
        lua_setglobal( state, name );
    }
}

void LuaRegistry::BindClasses( lua_State* state ) const
{
    luabind::open( state );
    FlatSet<TypeHash> bound;
    for ( const auto& [type, pusher, depth] : m_pushers )
        if ( bound.insert( type ).second )
            pusher( state );
    CloseLibrary( state );
}

LuaRegistry::Getter LuaRegistry::FindGetter( TypeHash type ) const
{
    const auto found = m_getters.find( type );
    return found == m_getters.end() ? nullptr : found->second;
}

LuaRegistry& GetLuaRegistry()
{
    return *GetSingleton<LuaRegistry>();
}

} // namespace Vorl
