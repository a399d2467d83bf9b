#pragma once

#include <vorl/action/InputSource.h>
#include <vorl/input/InputListener.h>

namespace Vorl
{

/// Turns the events of a frame into what each controller gives for each input. What is pressed and released
/// within a frame is down for that frame; movements of the mouse and steps of the wheel are added up.
class ControllerInputs final : public InputListener
{
public:
    struct State
    {
        ControllerId controller;
        InputSource input;
        float value = 0;
        bool isNew = true; ///< it has had an event in this frame
        bool endsWithFrame = false;
        bool beginsWithNext = false; ///< pressed anew in the frame of its release
    };

    ControllerInputs() { Enable(); }

    /// Begins a frame with the events that wait.
    void ProcessEvents( float seconds ) override;

    /// All that is held or has been let go in this frame; the keys in the order in which they were pressed.
    const Vector<State>& GetStates() const { return m_states; }

private:
    void OnMouseMove( float x, float y, float dx, float dy ) override;
    void OnMouseWheel( float steps ) override;
    void OnKeyDown( const ControllerId& controller, std::uint32_t key ) override;
    void OnKeyUp( const ControllerId& controller, std::uint32_t key ) override;
    void OnStick( const ControllerId& controller, std::uint32_t stick, float x, float y ) override;
    void OnTrigger( const ControllerId& controller, std::uint32_t trigger, float value ) override;

    State* Find( const ControllerId& controller, InputSource input );
    State& Touch( const ControllerId& controller, InputSource input );

    Vector<State> m_states;
};

} // namespace Vorl
