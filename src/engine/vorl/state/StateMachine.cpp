#include <vorl/state/StateMachine.h>

#include <vorl/blueprint/IsNews.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

StateMachine::StateMachine( const StateMachine& other )
    : SelfAware( other )
    , m_currentState( other.m_currentState )
    , m_stateToEnter( other.m_stateToEnter )
    , m_stateToExecute( other.m_stateToExecute )
    , m_stateToExit( other.m_stateToExit )
{
    for ( const auto& [id, state] : other.m_states )
        m_states[id] = CloneUnique( state );
}

void StateMachine::AddState( UniquePtr<State> state )
{
    if ( GetState( state->id ) )
        return Assert(
            Message( "ERROR: state with name: '", state->name, "' already exists within state machine!" ) );
    const std::uint32_t id = state->id;
    m_states[id] = std::move( state );
}

State* StateMachine::GetState( std::uint32_t id ) const
{
    const auto found = id == INVALID_STATE_ID ? m_states.end() : m_states.find( id );
    return found != m_states.end() ? found->second.get() : nullptr;
}

void StateMachine::DeleteState( std::uint32_t id )
{
    if ( !GetState( id ) )
        return;
    for ( const auto& [slot, report] : { std::pair( &m_stateToExit, "m_stateToExit != state->GetId()" ),
              std::pair( &m_stateToExecute, "m_stateToExecute != state->GetId()" ),
              std::pair( &m_stateToEnter, "m_stateToEnter != state->GetId()" ) } )
        if ( slot->id == id )
        {
            Assert( report );
            *slot = {};
        }
    if ( m_currentState == id )
        m_currentState = INVALID_STATE_ID;
    if ( m_served )
        m_deleted.push_back( std::move( m_states[id] ) );
    m_states.erase( id );
}

void StateMachine::SetCurrentState( std::uint32_t id )
{
    State* const state = GetState( id );
    if ( !state && id != INVALID_STATE_ID )
    {
        Message text( "There is no state with the id ", id );
        if ( m_served )
            text.Append( ", which the state '", m_served->name, "' asks for" );
        if ( !m_served || IsNews( text.View() ) ) // one that executes may ask in every frame
            Assert( text );
        return;
    }
    if ( const State* const left = std::exchange( m_stateToExecute, {} ).GetState( *this );
         left && left->status != State::SHUT_DOWN )
        m_stateToExit.id = left->id;
    if ( state )
        state->status = State::RUNNING;
    m_currentState = m_stateToEnter.id = id;
}

UtfString StateMachine::GetCurrentState() const
{
    const State* const state = GetState( m_currentState );
    return state ? state->name : UtfString();
}

void StateMachine::Update( float seconds )
{
    if ( const State* const state = GetState( m_currentState ); state && state->status != State::RUNNING )
        SetCurrentState( INVALID_STATE_ID );
    if ( State* const left = std::exchange( m_stateToExit, {} ).GetState( *this ) )
        ( m_served = left )->OnExit();
    if ( State* const entered = std::exchange( m_stateToEnter, {} ).GetState( *this ) )
    {
        m_stateToExecute.id = entered->id;
        ( m_served = entered )->OnEnter();
    }
    else if ( State* const running = m_stateToExecute.GetState( *this ) )
        ( m_served = running )->OnExecute( seconds );
    m_served = nullptr;
    m_deleted.clear();
}

void State::Describe( TypeBuilder<State>& type )
{
    type.Field( "id", &State::id );
    type.Field( "status", &State::status );
    type.Field( "name", &State::name );
}

void StateMachine::StateProxy::Describe( TypeBuilder<StateProxy>& type )
{
    type.Field( "id", &StateProxy::id );
}

void StateMachine::Describe( TypeBuilder<StateMachine>& type )
{
    type.Field( "states", &StateMachine::m_states );
    type.Field( "current_state", &StateMachine::m_currentState );
    type.Field( "enter_state", &StateMachine::m_stateToEnter );
    type.Field( "execute_state", &StateMachine::m_stateToExecute );
    type.Field( "exit_state", &StateMachine::m_stateToExit );
}

static const bool s_filed = FileTypes<State, StateMachine::StateProxy, StateMachine>();

} // namespace Vorl
