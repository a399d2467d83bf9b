#include <vorl/script/LuaTables.h>

#include <luabind/lua_include.hpp>

namespace Vorl
{

static void SetNumber( lua_State* state, const char* key, float number )
{
    lua_pushnumber( state, number );
    lua_setfield( state, -2, key );
}

void PushAsTable( lua_State* state, const Math::Vector3& vector )
{
    lua_createtable( state, 0, 4 );
    SetNumber( state, "x", vector.x );
    SetNumber( state, "y", vector.y );
    SetNumber( state, "z", vector.z );
}

void PushAsTable( lua_State* state, const Math::Quaternion& rotation )
{
    PushAsTable( state, rotation.Vector() );
    SetNumber( state, "w", rotation.w );
}

} // namespace Vorl
