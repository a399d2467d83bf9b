#include <vorl/action/ControllerInputs.h>

#include <algorithm>
#include <utility>

#include <vorl/input/InputCodes.h>

namespace Vorl
{

using Kind = InputSource::Kind;

static constexpr ControllerId cMouse{ INPUT_DEVICE_MOUSE };

void ControllerInputs::ProcessEvents( float seconds )
{
    const auto isOver = []( const State& state )
    { return ( state.value == 0 && !state.beginsWithNext ) || !state.input.IsHeld(); };
    m_states.erase( std::remove_if( m_states.begin(), m_states.end(), isOver ), m_states.end() );
    for ( State& state : m_states )
    {
        state.isNew = std::exchange( state.beginsWithNext, false );
        if ( state.isNew )
            state.value = 1;
        else if ( std::exchange( state.endsWithFrame, false ) )
            state.value = 0;
    }
    InputListener::ProcessEvents( seconds );
}

ControllerInputs::State* ControllerInputs::Find( const ControllerId& controller, InputSource input )
{
    for ( State& state : m_states )
        if ( state.input == input && state.controller == controller )
            return &state;
    return nullptr;
}

ControllerInputs::State& ControllerInputs::Touch( const ControllerId& controller, InputSource input )
{
    State* known = Find( controller, input );
    if ( !known )
        return m_states.emplace_back( State{ controller, input } );
    known->isNew = true;
    return *std::rotate( known, known + 1, m_states.data() + m_states.size() );
}

void ControllerInputs::OnMouseMove( float x, float y, float dx, float dy )
{
    Touch( cMouse, { Kind::MouseAxis, 0, 0 } ).value += dx;
    Touch( cMouse, { Kind::MouseAxis, 0, 1 } ).value += dy;
    Touch( cMouse, { Kind::MouseAbsolute, 0, 0 } ).value = x;
    Touch( cMouse, { Kind::MouseAbsolute, 0, 1 } ).value = y;
}

void ControllerInputs::OnMouseWheel( float steps )
{
    Touch( cMouse, { Kind::MouseWheel } ).value += steps;
}

void ControllerInputs::OnKeyDown( const ControllerId& controller, std::uint32_t key )
{
    const InputSource input{ Kind::Key, std::int32_t( key ) };
    const State* const known = Find( controller, input );
    const bool wasReleased = known && known->value == 0;
    State& state = Touch( controller, input );
    state.beginsWithNext = wasReleased;
    state.value = !wasReleased;
    state.endsWithFrame = key == MOUSE_DOUBLE_CLICK;
}

void ControllerInputs::OnKeyUp( const ControllerId& controller, std::uint32_t key )
{
    if ( State* state = Find( controller, { Kind::Key, std::int32_t( key ) } ); state && state->isNew )
        state->endsWithFrame = true;
    else if ( state )
        state->value = 0;
}

void ControllerInputs::OnStick( const ControllerId& controller, std::uint32_t stick, float x, float y )
{
    Touch( controller, { Kind::StickAxis, std::int32_t( stick ), 0 } ).value = x;
    Touch( controller, { Kind::StickAxis, std::int32_t( stick ), 1 } ).value = y;
}

void ControllerInputs::OnTrigger( const ControllerId& controller, std::uint32_t trigger, float value )
{
    Touch( controller, { Kind::Trigger, std::int32_t( trigger ) } ).value = value;
}

} // namespace Vorl
