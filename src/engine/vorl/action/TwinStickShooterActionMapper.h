#pragma once

#include <vorl/action/ActionMapper.h>

namespace Vorl
{

/// Steers a character that moves one way and aims another. It gives "move_forward_backward" and "move_left_right"
/// (W, A, S, D or the left stick), "_aim_forward_backward" and "_aim_strafe_left_right" (the right stick), and the
/// mouse's position as "_aim_left_right_mouse" and "_aim_forward_backward_mouse".
class TwinStickShooterActionMapper final : public SelfAware<TwinStickShooterActionMapper, ActionMapper>
{
public:
    TwinStickShooterActionMapper();

    static void Describe( TypeBuilder<TwinStickShooterActionMapper>& type );
};

} // namespace Vorl
