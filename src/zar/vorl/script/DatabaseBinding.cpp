#include <vorl/data/Database.h>
#include <vorl/script/LuaBinding.h>

namespace Vorl
{

template<class T>
static void Set( Database& database, UtfStringView key, T value )
{
    database.Set( key, value );
}

template<>
void BindToLua<Database>( lua_State* state )
{
    luabind::module( state )[luabind::class_<Database>( "Database" )
                                 .def( "__tostring", &ToLuaText<Database> )
                                 .def( "HasString", &Database::Has<UtfString> )
                                 .def( "SetString", &Set<UtfString> )
                                 .def( "GetString", &Database::Get<UtfString> )
                                 .def( "GetStringOrDefault", &Database::GetOrDefault<UtfString> )
                                 .def( "HasFloat", &Database::Has<float> )
                                 .def( "SetFloat", &Set<float> )
                                 .def( "GetFloat", &Database::Get<float> )
                                 .def( "GetFloatOrDefault", &Database::GetOrDefault<float> )
                                 .def( "HasInt", &Database::Has<int> )
                                 .def( "SetInt", &Set<int> )
                                 .def( "GetInt", &Database::Get<int> )
                                 .def( "GetIntOrDefault", &Database::GetOrDefault<int> )
                                 .def( "GetStringKeys", &Database::GetKeys<UtfString> )
                                 .def( "GetFloatKeys", &Database::GetKeys<float> )
                                 .def( "GetIntKeys", &Database::GetKeys<int> )
                                 .def( "RemoveKey", &Database::RemoveKey )];
}

static const bool s_filed = RegisterLuaConverters<Database>();

} // namespace Vorl
