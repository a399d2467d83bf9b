#include <lua.hpp>

#include <vorl/config/ConfigVariable.h>
#include <vorl/script/LuaBinding.h>
#include <vorl/state/LuaStateMachine.h>

namespace Vorl
{

static ConfigVariable<bool> s_debugSoundClusters( "debug_sound_clasters", 4, false );

static void AddState( LuaStateMachine& machine, UtfStringView name, const luabind::object& table )
{
    auto state = MakeUnique<LuaState>( machine.context, name );
    constexpr const char* cKeys[] = { "enter", "execute", "exit" };
    for ( int kind = 0; kind < std::ssize( cKeys ); ++kind )
        if ( const luabind::object entry = table[cKeys[kind]]; luabind::type( entry ) != LUA_TNIL )
            state->SetFunction( kind, luabind::object_cast<UtfString>( entry ) );
    if ( const luabind::object interval = table["interval"]; luabind::type( interval ) == LUA_TNUMBER )
        state->SetUpdateInterval( luabind::object_cast<float>( interval ) );
    machine.AddState( std::move( state ) );
}

template<auto find>
static luabind::object GetStateValue( LuaStateMachine& machine, UtfStringView name )
{
    lua_State* const lua = machine.context.GetState();
    if ( LuaState* const state = ( machine.*find )( name ) )
        state->GetLuaValue().Push();
    else
        lua_pushnil( lua );
    const luabind::object value( luabind::from_stack( lua, -1 ) );
    lua_pop( lua, 1 );
    return value;
}

static void DeleteState( LuaStateMachine& machine, UtfStringView name )
{
    machine.DeleteState( StringHash::CalcHash( name ) );
}

template<>
void BindToLua<LuaState>( lua_State* state )
{
    luabind::module( state )[luabind::class_<LuaState>( "LuaState" )
                                 .def( "__tostring", &ToLuaText<LuaState> )
                                 .def( "GetDuration", &LuaState::GetDuration )
                                 .def( "GetDurationLimit", &LuaState::GetDurationLimit )
                                 .def( "SetDurationLimit", &LuaState::SetDurationLimit )
                                 .def( "SetUpdateInterval", &LuaState::SetUpdateInterval )
                                 .def( "GetUpdateInterval", &LuaState::GetUpdateInterval )
                                 .def( "ClearDurationLimit", &LuaState::ClearDurationLimit )
                                 .def( "Shutdown", &LuaState::Shutdown )
                                 .def( "Exit", &LuaState::Exit )];
}

template<>
void BindToLua<LuaStateMachine>( lua_State* state )
{
    luabind::module( state )[luabind::class_<LuaStateMachine>( "LuaStateMachine" )
                                 .def( "__tostring", &ToLuaText<LuaStateMachine> )
                                 .def( "GetState", &GetStateValue<&LuaStateMachine::FindState> )
                                 .def( "AddState", &AddState )
                                 .def( "ChangeState", &GetStateValue<&LuaStateMachine::ChangeState> )
                                 .def( "DeleteState", &DeleteState )
                                 .def( "Deactivate", &LuaStateMachine::Deactivate )
                                 .def( "GetCurrentState", &LuaStateMachine::GetCurrentState )];
}

static const bool s_filed = RegisterLuaConverters<LuaState>() && RegisterLuaConverters<LuaStateMachine>();

} // namespace Vorl
