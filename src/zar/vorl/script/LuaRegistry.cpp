#include <vorl/script/LuaRegistry.h>

#include <luabind/open.hpp>

#include <vorl/base/Map.h>
#include <vorl/base/SingletonFactory.h>

namespace Vorl
{

void LuaRegistry::BindClasses( lua_State* state ) const
{
    luabind::open( state );
    FlatSet<TypeHash> bound;
    for ( const auto& [type, pusher] : m_pushers )
        if ( bound.insert( type ).second )
            pusher( state );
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
