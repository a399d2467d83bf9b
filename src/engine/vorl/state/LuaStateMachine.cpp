#include <vorl/state/LuaStateMachine.h>

#include <vorl/reflection/TypeBuilder.h>
#include <vorl/report/Message.h>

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
        m_context.ReportOnce( Message( "[LUA]: There is no `", callback.callbackName,
            "` function in lua script: `", m_context.GetScriptName().GetString(), "`" )
                                  .View() );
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
    if ( !state )
        context.LogOnce( Message( "Error : There is no state: ", name ).View() );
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

LuaState* LuaStateMachine::FindEntered( const Progress& progress ) const
{
    State* const executing = progress.toExecute.GetState( *this );
    return dynamic_cast<LuaState*>( executing ? executing : progress.toExit.GetState( *this ) );
}

LuaStateMachine::Progress LuaStateMachine::GetProgress() const
{
    const State* const current = GetState( m_currentState );
    Progress progress{ m_currentState, current ? current->status : State::RUNNING, m_stateToEnter,
        m_stateToExecute, m_stateToExit, {}, false, {} };
    if ( const LuaState* const entered = FindEntered( progress ) )
    {
        progress.duration = entered->m_duration;
        progress.hasDurationLimit = entered->m_hasDurationLimit;
        progress.interval = entered->m_interval;
    }
    return progress;
}

void LuaStateMachine::Resume( const Progress& progress )
{
    if ( progress.current != INVALID_STATE_ID && !GetState( progress.current ) )
        return;
    if ( const LuaState* const entered = FindEntered( progress ) )
    {
        SetCurrentState( entered->id );
        Update( 0 );
    }
    if ( LuaState* const entered = FindEntered( progress ) ) // the entry may have deleted it
    {
        entered->m_duration = progress.duration;
        entered->m_hasDurationLimit = progress.hasDurationLimit;
        entered->m_interval = progress.interval;
    }
    m_currentState = progress.current;
    m_stateToEnter = progress.toEnter;
    m_stateToExecute = progress.toExecute;
    m_stateToExit = progress.toExit;
    if ( State* const current = GetState( m_currentState ) )
        current->status = progress.status;
}

void LuaStateMachine::Progress::Describe( TypeBuilder<Progress>& type )
{
    type.Field( "current_state", &Progress::current );
    type.Field( "status", &Progress::status );
    type.Field( "enter_state", &Progress::toEnter );
    type.Field( "execute_state", &Progress::toExecute );
    type.Field( "exit_state", &Progress::toExit );
    type.Field( "duration", &Progress::duration );
    type.Field( "has_duration_limit", &Progress::hasDurationLimit );
    type.Field( "interval", &Progress::interval );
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

static const bool s_filed =
    FileTypes<LuaState::StateFunction, LuaState, LuaStateMachine::Progress, LuaStateMachine>();

} // namespace Vorl
