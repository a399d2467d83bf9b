#include <vorl/reflection/Type.h>
#include <vorl/reflection/TypeInstance.h>
#include <vorl/script/LuaBinding.h>
#include <vorl/serialization/PodText.h>

namespace Vorl
{

static Optional<UtfString> GetValue( const TypeInstance& instance )
{
    UtfString text;
    if ( !instance.value || !PodToText( text, *instance.type, instance.value ) )
        return {};
    return text;
}

static bool SetValue( const TypeInstance& instance, UtfStringView text )
{
    return instance.value && TextToPod( instance.value, *instance.type, text );
}

template<>
void BindToLua<TypeInstance>( lua_State* state )
{
    luabind::module( state )[luabind::class_<TypeInstance>( "TypeInstance" )
                                 .def( "GetField", &TypeInstance::GetField )
                                 .def( "GetValue", &GetValue )
                                 .def( "SetValue", &SetValue )
                                 .def( "__tostring", &ToLuaText<TypeInstance> )];
}

static const bool s_filed = RegisterLuaConverters<TypeInstance>();

void PushToLua( lua_State* state, TypeInstance object )
{
    if ( !object.value )
        lua_pushnil( state );
    else if ( const LuaRegistry::Getter getter = GetLuaRegistry().FindGetter( object.type->GetHash() ) )
        getter( state, object.value );
    else
        luabind::object( state, object ).push( state );
}

} // namespace Vorl
