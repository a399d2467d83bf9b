#pragma once

#include <vorl/entity/Entity.h>
#include <vorl/state/StateMachine.h>

namespace Vorl
{

/// A state that works for an entity.
class GameplayState : public SelfAware<GameplayState, State>
{
public:
    void* ownerContext = nullptr;
    Entity owner;

    static void Describe( TypeBuilder<GameplayState>& type );
};

/// Hands its owner on to its states, and refuses those that are no GameplayState.
class GameplayStateMachine : public SelfAware<GameplayStateMachine, StateMachine>
{
public:
    void AddState( UniquePtr<State> state ) override;
    void SetOwner( Entity owner, void* context );

    static void Describe( TypeBuilder<GameplayStateMachine>& type );

private:
    void* m_ownerContext = nullptr;
    Entity m_owner;
};

} // namespace Vorl
