#pragma once

#include <vorl/base/Timer.h>
#include <vorl/state/LuaObject.h>
#include <vorl/state/StateMachine.h>

namespace Vorl
{

/// What belongs to one object alone: a copy of that starts without it.
struct OwnLuaObject : LuaObject
{
    OwnLuaObject() = default;

    OwnLuaObject( const OwnLuaObject& )
        : LuaObject()
    {
    }

    using LuaObject::operator=;
};

/// A state whose callbacks are functions of a script's table: `function Sway( self, state, seconds )`.
class LuaState : public SelfAware<LuaState, State>
{
public:
    /// It is looked up at its first use.
    struct StateFunction
    {
        UtfString callbackName;
        OwnLuaObject function;

        static void Describe( TypeBuilder<StateFunction>& type );
    };

    StateFunction onEnter;
    StateFunction onExecute;
    StateFunction onExit;

    LuaState() = default;
    LuaState( LuaObject context, UtfStringView stateName );

    /// Names the callback for entering (0), executing (1) or leaving (2).
    void SetFunction( int kind, UtfStringView callbackName );

    void OnEnter() override;
    void OnExecute( float seconds ) override;

    void OnExit() override { Call( onExit ); }

    float GetDuration() const { return m_duration.timePassed; }

    float GetDurationLimit() const { return m_hasDurationLimit ? m_duration.timeLimit : -1; }

    void SetDurationLimit( float seconds );

    void ClearDurationLimit() { m_hasDurationLimit = false; }

    float GetUpdateInterval() const { return m_interval.timeLimit; }

    void SetUpdateInterval( float seconds ) { m_interval = Timer( seconds ); }

    /// The one value by which scripts know it.
    const LuaObject& GetLuaValue();

    static void Describe( TypeBuilder<LuaState>& type );

private:
    friend class LuaStateMachine;

    bool Call( StateFunction& callback, Optional<float> seconds = {} );

    Timer m_duration;
    bool m_hasDurationLimit = false;
    std::uint32_t m_stateId = 0;
    LuaObject m_context;
    Timer m_interval;
    OwnLuaObject m_value;
};

/// The machine of a script, which adds its states by name:
///
///     machine:AddState( "calm", { enter = "Calm", execute = "Sway", interval = 0.5 } )
///     machine:ChangeState( "calm" )
class LuaStateMachine : public SelfAware<LuaStateMachine, StateMachine>
{
public:
    /// How far a machine has come, by the hashes of its states' names.
    struct Progress
    {
        std::uint32_t current = INVALID_STATE_ID;
        int status = State::RUNNING; ///< of the current one
        StateProxy toEnter;
        StateProxy toExecute;
        StateProxy toExit;

        // Of the one that was entered last.
        Timer duration;
        bool hasDurationLimit = false;
        Timer interval;

        static void Describe( TypeBuilder<Progress>& type );
    };

    LuaObject context;

    LuaStateMachine();

    /// Null when there is none; changing to it is logged.
    LuaState* FindState( UtfStringView name ) const;
    LuaState* ChangeState( UtfStringView name );

    /// Asks the current state to leave.
    void Deactivate();

    Progress GetProgress() const;

    /// For a script that has run anew: enters at once the state that had been entered, and goes on from there.
    /// Nothing happens when the current state is no longer among the script's.
    void Resume( const Progress& progress );

    static void Describe( TypeBuilder<LuaStateMachine>& type );

private:
    /// The state that has been entered and not yet left, or null.
    LuaState* FindEntered( const Progress& progress ) const;

    StringHash m_hash;
};

} // namespace Vorl
