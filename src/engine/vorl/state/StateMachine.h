#pragma once

#include <vorl/base/Map.h>
#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>
#include <vorl/memory/UniquePtr.h>
#include <vorl/reflection/SelfAwareType.h>

namespace Vorl
{

template<class T>
class TypeBuilder;

inline constexpr std::uint32_t INVALID_STATE_ID = 0xFFFFFFFF;

/// Something that a machine does for a while.
class State : public SelfAware<State>
{
public:
    enum Status
    {
        RUNNING,
        SHUT_DOWN,
        EXITING
    };

    std::uint32_t id = 0;
    int status = RUNNING;
    UtfString name;

    virtual void OnEnter() {}

    virtual void OnExecute( float /*seconds*/ ) {}

    virtual void OnExit() {}

    /// Has the machine leave it, without OnExit or with it. Then there is no current state.
    void Shutdown() { status = SHUT_DOWN; }

    void Exit() { status = EXITING; }

    static void Describe( TypeBuilder<State>& type );
};

/// Owns states, of which one is the current one. Changes are carried out by the next update.
///
///     machine.AddState( std::move( idle ) );
///     machine.SetCurrentState( idleId );
///     machine.Update( seconds );
class StateMachine : public SelfAware<StateMachine>
{
public:
    /// A state that waits for something.
    struct StateProxy
    {
        std::uint32_t id = INVALID_STATE_ID;

        /// Null for an empty slot.
        State* GetState( const StateMachine& owner ) const { return owner.GetState( id ); }

        static void Describe( TypeBuilder<StateProxy>& type );
    };

    static constexpr bool cCopiesByHand = true;

    StateMachine() = default;
    StateMachine( const StateMachine& other );
    StateMachine( StateMachine&& ) = default;

    /// A second state of an id is reported and destroyed.
    virtual void AddState( UniquePtr<State> state );

    /// Null when there is none.
    State* GetState( std::uint32_t id ) const;

    /// One that is in use is reported, and lives until the update is over.
    void DeleteState( std::uint32_t id );

    /// An unknown id is reported, and changes nothing.
    void SetCurrentState( std::uint32_t id );

    /// Its name; empty when there is none.
    UtfString GetCurrentState() const;

    /// Serves exit, enter and execute, each once. A state executes from the update after its entry.
    void Update( float seconds );

    /// For who catches what an update throws: the state that it comes from. It lives until the next update.
    const State* TakeFailedState() { return std::exchange( m_served, nullptr ); }

    static void Describe( TypeBuilder<StateMachine>& type );

protected:
    FlatMap<std::uint32_t, UniquePtr<State>> m_states;
    std::uint32_t m_currentState = INVALID_STATE_ID;
    StateProxy m_stateToEnter;
    StateProxy m_stateToExecute;
    StateProxy m_stateToExit;

private:
    Vector<UniquePtr<State>> m_deleted;
    State* m_served = nullptr;
};

} // namespace Vorl
