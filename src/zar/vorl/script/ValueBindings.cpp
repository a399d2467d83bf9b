#include <vorl/base/IdString.h>
#include <vorl/math/Transform.h>
#include <vorl/script/LuaBinding.h>
#include <vorl/script/LuaTables.h>

// The values that scripts read inside other objects.

namespace Vorl
{

static const char* GetText( const IdString& id )
{
    return id.GetString();
}

template<>
void BindToLua<IdString>( lua_State* state )
{
    luabind::module( state )[luabind::class_<IdString>( "IdString" )
                                 .def( "__tostring", &GetText )
                                 .def( "__eq", &IdString::operator== )];
}

template<auto member>
static luabind::object GetAsTable( const Math::Transform& transform, lua_State* state )
{
    PushAsTable( state, transform.*member );
    const luabind::object table( luabind::from_stack( state, -1 ) );
    lua_pop( state, 1 );
    return table;
}

template<>
void BindToLua<Math::Transform>( lua_State* state )
{
    using Math::Transform;
    luabind::module( state )[luabind::class_<Transform>( "Transform" )
                                 .def( "__tostring", &ToLuaText<Transform> )
                                 .def( "GetPosition", &GetAsTable<&Transform::position> )
                                 .def( "GetOrientation", &GetAsTable<&Transform::orientation> )
                                 .def( "GetScale", &GetAsTable<&Transform::scale> )];
}

static const bool s_filed = RegisterLuaConverters<IdString>() && RegisterLuaConverters<Math::Transform>();

} // namespace Vorl
