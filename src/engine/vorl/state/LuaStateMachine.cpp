#include <vorl/state/LuaStateMachine.h>

#include <vorl/reflection/TypeBuilder.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

LuaState::LuaState( LuaObject context, UtfStringView stateName )
    : m_context( std::move( context ) )
{
    id = StringHash::CalcHash( stateName );
    name = stateName;
}

void LuaState::SetFunction( int kind, UtfStringView callbackName )
{
    StateFunction* const callbacks[] = { &onEnter, &onExecute, &onExit };
    if ( std::size_t( kind ) < std::size( callbacks ) )
        callbacks[kind]->callbackName = callbackName;
}

const LuaObject& LuaState::GetLuaValue()
{
    if ( !m_value )
        m_value = m_context.Lend( Vorl::GetTypeHash<LuaState>(), this );
    return m_value;
}

bool LuaState::Call( StateFunction& callback, Optional<float> seconds )
{
    if ( callback.callbackName.empty() )
    {
        callback.function = LuaObject();
        return false;
    }
    if ( !callback.function && !( callback.function = m_context.Get( callback.callbackName.c_str() ) ) )
    {
        Assert( Message( "[LUA]: There is no `", callback.callbackName, "` function in lua script: `",
            m_context.GetScriptName().GetString(), "`" ) );
        return false;
    }
    callback.function.Call( m_context, GetLuaValue(), seconds );
    return true;
}

void LuaState::OnEnter()
{
    m_duration.Reset();
    m_hasDurationLimit = false;
    Call( onEnter );
}

void LuaState::OnExecute( float seconds )
{
    m_duration.Update( seconds );
    if ( m_interval.Update( seconds ) &&
         Call( onExecute, m_interval.timeLimit > 0 ? m_interval.timeLimit : seconds ) )
        m_interval.Reset();
    if ( m_hasDurationLimit && m_duration.IsFinished() )
        Exit();
}

void LuaState::SetDurationLimit( float seconds )
{
    m_duration = Timer( seconds );
    m_hasDurationLimit = true;
}

LuaStateMachine::LuaStateMachine()
    : m_hash( Message( static_cast<const void*>( this ) ).View() )
{
}

LuaState* LuaStateMachine::FindState( UtfStringView name ) const
{
    return dynamic_cast<LuaState*>( GetState( StringHash::CalcHash( name ) ) );
}

LuaState* LuaStateMachine::ChangeState( UtfStringView name )
{
    LuaState* const state = FindState( name );
    if ( !state && IsLoggingEnabled() )
        LogWithLocation( Message( "Error : There is no state: ", name ) );
    if ( state && state->id != m_stateToEnter.id )
        SetCurrentState( state->id );
    return state;
}

void LuaStateMachine::Deactivate()
{
    if ( State* const state = GetState( m_currentState ) )
    {
        m_stateToEnter = {};
        state->Exit();
    }
}

void LuaState::StateFunction::Describe( TypeBuilder<StateFunction>& type )
{
    type.RestIsRunTime().Field( "callback_name", &StateFunction::callbackName );
}

void LuaState::Describe( TypeBuilder<LuaState>& type )
{
    type.Base<State>().Field( "duration", &LuaState::m_duration );
    type.Field( "has_duration_limit", &LuaState::m_hasDurationLimit );
    type.Field( "state_id", &LuaState::m_stateId );
    type.Field( "context", &LuaState::m_context );
    type.Field( "update_inverval", &LuaState::m_interval );
    type.Field( "on_enter", &LuaState::onEnter );
    type.Field( "on_execute", &LuaState::onExecute );
    type.Field( "on_exit", &LuaState::onExit );
}

void LuaStateMachine::Describe( TypeBuilder<LuaStateMachine>& type )
{
    type.Base<StateMachine>().Field( "context", &LuaStateMachine::context );
    type.Field( "hash", &LuaStateMachine::m_hash );
}

static const bool s_filed = FileTypes<LuaState::StateFunction, LuaState, LuaStateMachine>();

} // namespace Vorl
