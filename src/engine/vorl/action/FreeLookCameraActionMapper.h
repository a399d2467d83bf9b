#pragma once

#include <vorl/action/ActionMapper.h>
#include <vorl/math/Vector2.h>

namespace Vorl
{

/// Steers a camera that moves freely. It gives "forward_backward" and "strafe_left_right" (W, A, S, D or the left
/// stick), "left_right" and "up_down" (the right stick, or the mouse with alt), "distance" (the wheel), and while
/// the middle button is held "panning_mode", with the mouse in "strafe_left_right" and "strafe_up_down".
class FreeLookCameraActionMapper final : public SelfAware<FreeLookCameraActionMapper, ActionMapper>
{
public:
    FreeLookCameraActionMapper();

    void Update( float seconds ) override;

    bool OnStickAxis( std::int32_t stick, std::int32_t axis, float value ) override;

    /// How far the view has been dragged since the middle button went down, from -1 to 1 each way.
    Math::Vector2 GetPanningOffset() const { return m_panningOffset; }

    static void Describe( TypeBuilder<FreeLookCameraActionMapper>& type );

private:
    Math::Vector2 m_panningOffset;
};

} // namespace Vorl
