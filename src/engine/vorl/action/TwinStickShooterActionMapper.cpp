#include <vorl/action/TwinStickShooterActionMapper.h>

#include <vorl/action/CompositeActions.h>
#include <vorl/input/InputCodes.h>
#include <vorl/reflection/TypeBuilder.h>

namespace Vorl
{

static const bool s_filed = FileTypes<TwinStickShooterActionMapper>();

void TwinStickShooterActionMapper::Describe( TypeBuilder<TwinStickShooterActionMapper>& type )
{
    type.Base<ActionMapper>().RestIsRunTime();
}

TwinStickShooterActionMapper::TwinStickShooterActionMapper()
{
    SetStickAction( "_aim_forward_backward", PAD_RIGHT, 1 );
    SetStickAction( "_aim_strafe_left_right", PAD_RIGHT, 0 );
    SetMouseAbsoluteAction( "_aim_left_right_mouse", 0 );
    SetMouseAbsoluteAction( "_aim_forward_backward_mouse", 1 );
    SetStickAction( "_move_forward_backward_stick", PAD_LEFT, 1 );
    SetStickAction( "_move_left_right_stick", PAD_LEFT, 0 );
    AddKeyAxis( "_move_forward_backward_key", 'S', 'W' );
    AddKeyAxis( "_move_left_right_key", 'A', 'D' );
    AddCompositeAction( "move_forward_backward",
        CompositeAbsMaxAction( { "_move_forward_backward_stick", "_move_forward_backward_key" } ) );
    AddCompositeAction(
        "move_left_right", CompositeAbsMaxAction( { "_move_left_right_key", "_move_left_right_stick" } ) );
}

} // namespace Vorl
