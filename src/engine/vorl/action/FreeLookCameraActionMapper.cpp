#include <vorl/action/FreeLookCameraActionMapper.h>

#include <algorithm>
#include <cmath>

#include <platform/win32/Keyboard.h>

#include <vorl/action/CompositeActions.h>
#include <vorl/input/InputCodes.h>
#include <vorl/reflection/TypeBuilder.h>

namespace Vorl
{

static const bool s_filed = FileTypes<FreeLookCameraActionMapper>();

static constexpr float cDeadZone = 0.2f;

void FreeLookCameraActionMapper::Describe( TypeBuilder<FreeLookCameraActionMapper>& type )
{
    type.Base<ActionMapper>().RestIsRunTime();
}

FreeLookCameraActionMapper::FreeLookCameraActionMapper()
{
    SetMouseAxisAction( "_left_right_mouse", 0 );
    SetMouseAxisAction( "_up_down_mouse", 1 );
    AddKeyAction( "alt", Win32::VK_LMENU );
    AddKeyAction( "mouse_strafe", MOUSE_MIDDLE );
    AddKeyAction( "panning_mode", MOUSE_MIDDLE );
    SetStickAction( "_left_right_stick", PAD_RIGHT, 0 );
    SetStickAction( "_up_down_stick", PAD_RIGHT, 1 );
    AddCompositeAction( "strafe_left_right", CompositeAndAction( { "_left_right_mouse", "mouse_strafe" } ) );
    AddCompositeAction( "strafe_up_down", CompositeAndAction( { "_up_down_mouse", "mouse_strafe" } ) );
    AddCompositeAction( "_left_right_amouse", CompositeAndAction( { "_left_right_mouse", "alt" } ) );
    AddCompositeAction( "_up_down_amouse", CompositeAndAction( { "_up_down_mouse", "alt" } ) );
    AddCompositeAction(
        "left_right", CompositeAbsMaxAction( { "_left_right_stick", "_left_right_amouse" } ) );
    AddCompositeAction( "up_down", CompositeAbsMaxAction( { "_up_down_stick", "_up_down_amouse" } ) );
    AddKeyAxis( "forward_backward", 'S', 'W' );
    AddKeyAxis( "strafe_left_right", 'A', 'D' );
    SetStickAction( "forward_backward", PAD_LEFT, 1 );
    SetStickAction( "strafe_left_right", PAD_LEFT, 0 );
    SetMouseWheelAction( "distance" );
}

bool FreeLookCameraActionMapper::OnStickAxis( std::int32_t stick, std::int32_t axis, float value )
{
    // The noise of a stick at rest would turn the camera, and count as stronger than a slow mouse.
    return ActionMapper::OnStickAxis( stick, axis, std::abs( value ) > cDeadZone ? value : 0 );
}

void FreeLookCameraActionMapper::Update( float )
{
    if ( HasActionChanged( "panning_mode" ) )
        m_panningOffset = {};
    if ( IsActionActive( "panning_mode" ) )
        m_panningOffset = { std::clamp( m_panningOffset.x - GetValue( "strafe_left_right" ), -1.0f, 1.0f ),
            std::clamp( m_panningOffset.y - GetValue( "strafe_up_down" ), -1.0f, 1.0f ) };
}

} // namespace Vorl
