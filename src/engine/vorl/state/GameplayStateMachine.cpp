#include <vorl/state/GameplayStateMachine.h>

#include <vorl/reflection/TypeBuilder.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

void GameplayStateMachine::AddState( UniquePtr<State> state )
{
    auto* const own = dynamic_cast<GameplayState*>( state.get() );
    if ( !own )
        return Assert( Message( "The state '", state->name, "' is no GameplayState" ) );
    own->owner = m_owner;
    own->ownerContext = m_ownerContext;
    StateMachine::AddState( std::move( state ) );
}

void GameplayStateMachine::SetOwner( Entity owner, void* context )
{
    if ( owner == m_owner && context == m_ownerContext )
        return;
    m_owner = owner;
    m_ownerContext = context;
    for ( const auto& [id, state] : m_states )
        if ( auto* const own = dynamic_cast<GameplayState*>( state.get() ) )
        {
            own->owner = owner;
            own->ownerContext = context;
        }
}

void GameplayState::Describe( TypeBuilder<GameplayState>& type )
{
    type.Base<State>().Field( "owner", &GameplayState::owner );
}

void GameplayStateMachine::Describe( TypeBuilder<GameplayStateMachine>& type )
{
    type.Base<StateMachine>().Field( "owner", &GameplayStateMachine::m_owner );
}

static const bool s_filed = FileTypes<GameplayState, GameplayStateMachine>();

} // namespace Vorl
