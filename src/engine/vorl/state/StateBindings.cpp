#include <algorithm>
#include <stdexcept>

#include <lua.hpp>

#include <vorl/config/ConfigVariable.h>
#include <vorl/report/Message.h>
#include <vorl/script/LuaBinding.h>
#include <vorl/state/LuaStateMachine.h>

namespace Vorl
{

static ConfigVariable<bool> s_debugSoundClusters( "debug_sound_clasters", 4, false );

static constexpr const char* cFunctionKeys[] = { "enter", "execute", "exit" };
static constexpr char cIntervalKey[] = "interval";

static void TellOfUnknownKeys( const LuaStateMachine& machine, const luabind::object& table )
{
    if ( luabind::type( table ) != LUA_TTABLE )
        return;
    for ( luabind::iterator entry( table ), end; entry != end; ++entry )
        if ( const luabind::object key = entry.key(); luabind::type( key ) == LUA_TSTRING )
            if ( const UtfString name = luabind::object_cast<UtfString>( key );
                 name != cIntervalKey &&
                 std::ranges::find( cFunctionKeys, name.View() ) == std::end( cFunctionKeys ) )
                machine.context.LogOnce( Message( "`", name.View(), "` means nothing to AddState" ).View() );
}

static void AddState( LuaStateMachine& machine, UtfStringView name, const luabind::object& table )
{
    auto state = MakeUnique<LuaState>( machine.context, name );
    for ( int kind = 0; kind < std::ssize( cFunctionKeys ); ++kind )
    {
        const luabind::object entry = table[cFunctionKeys[kind]];
        if ( luabind::type( entry ) == LUA_TSTRING )
            state->SetFunction( kind, luabind::object_cast<UtfString>( entry ) );
        else if ( luabind::type( entry ) != LUA_TNIL )
            throw std::runtime_error( Message( "the `", cFunctionKeys[kind], "` of state `", name,
                "` takes the name of a function, as in \"Sway\"" ) );
    }
    const luabind::object interval = table[cIntervalKey];
    if ( luabind::type( interval ) == LUA_TNUMBER )
        state->SetUpdateInterval( luabind::object_cast<float>( interval ) );
    else if ( luabind::type( interval ) != LUA_TNIL )
        machine.context.LogOnce( Message( "the `interval` of state `", name, "` is no number" ).View() );
    TellOfUnknownKeys( machine, table );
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
