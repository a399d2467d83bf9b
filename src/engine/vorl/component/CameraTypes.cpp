#include <vorl/component/CameraControllers.h>
#include <vorl/component/ShakeComponents.h>
#include <vorl/component/TimeWarpComponent.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

void FollowCameraControllerComponent::Describe( TypeBuilder<FollowCameraControllerComponent>& type )
{
    using Self = FollowCameraControllerComponent;
    type.Field( "target", &Self::target );
    type.Field( "up", &Self::up );
    type.Field( "distance_to_target", &Self::distance_to_target );
    type.Field( "min_distance_to_target", &Self::min_distance_to_target );
    type.Field( "max_distance_speed", &Self::max_distance_speed );
    type.Field( "mode", &Self::mode );
    type.Field( "max_angular_speed", &Self::max_angular_speed );
    type.Field( "pitch_angle", &Self::pitch_angle );
    type.Field( "yaw_angle", &Self::yaw_angle );
    type.Field( "max_panning", &Self::max_panning );
    type.Field( "inherit_target_orientation", &Self::inherit_target_orientation );
    type.Field( "free_look_orientation", &Self::free_look_orientation );
    type.Field( "offset", &Self::offset );
    type.Field( "local_offset", &Self::local_offset );
    type.Field( "camera_limits", &Self::camera_limits );
}

void FreeLookCameraControllerComponent::Describe( TypeBuilder<FreeLookCameraControllerComponent>& type )
{
    type.Field( "linear_speed", &FreeLookCameraControllerComponent::linear_speed );
    type.Field( "pitch_speed", &FreeLookCameraControllerComponent::pitch_speed );
    type.Field( "yaw_speed", &FreeLookCameraControllerComponent::yaw_speed );
    type.Field( "max_linear_speed", &FreeLookCameraControllerComponent::max_linear_speed );
    type.Field( "max_angular_speed", &FreeLookCameraControllerComponent::max_angular_speed );
    type.Field( "free_look_mode", &FreeLookCameraControllerComponent::free_look_mode );
}

void CameraShakeComponent::Describe( TypeBuilder<CameraShakeComponent>& type )
{
    using Self = CameraShakeComponent;
    type.Field( "duration", &Self::duration );
    type.Field( "radius", &Self::radius );
    type.Field( "falloff_radius", &Self::falloff_radius );
    type.Field( "power", &Self::power );
    type.Field( "time", &Self::time );
    type.Field( "frequency", &Self::frequency );
    type.Field( "group", &Self::group );
}

void CameraFeedbackShakeComponent::Describe( TypeBuilder<CameraFeedbackShakeComponent>& type )
{
    type.Field( "duration", &CameraFeedbackShakeComponent::duration );
    type.Field( "power", &CameraFeedbackShakeComponent::power );
}

void CameraShakeState::Describe( TypeBuilder<CameraShakeState>& type )
{
    type.Field( "dst_direction", &CameraShakeState::dst_direction );
    type.Field( "src_direction", &CameraShakeState::src_direction );
    type.Field( "dst_shake_power", &CameraShakeState::dst_shake_power );
    type.Field( "src_shake_power", &CameraShakeState::src_shake_power );
    type.Field( "interpolation_time", &CameraShakeState::interpolation_time );
    type.Field( "cumulated_time", &CameraShakeState::cumulated_time );
}

void CameraFeedbackShakeState::Describe( TypeBuilder<CameraFeedbackShakeState>& type )
{
    type.Field( "dir", &CameraFeedbackShakeState::dir );
    type.Field( "power", &CameraFeedbackShakeState::power );
    type.Field( "progress", &CameraFeedbackShakeState::progress );
    type.Field( "duration", &CameraFeedbackShakeState::duration );
}

void ShockWaveComponent::Describe( TypeBuilder<ShockWaveComponent>& type )
{
    type.Field( "power", &ShockWaveComponent::power );
    type.Field( "speed", &ShockWaveComponent::speed );
    type.Field( "radius", &ShockWaveComponent::radius );
    type.Field( "unlimited", &ShockWaveComponent::unlimited );
}

void TimeWarpComponent::Describe( TypeBuilder<TimeWarpComponent>& type )
{
    using Self = TimeWarpComponent;
    type.Field( "desaturation", &Self::desaturation );
    type.Field( "red_tone", &Self::red_tone );
    type.Field( "brightness", &Self::brightness );
    type.Field( "contrast", &Self::contrast );
    type.Field( "bloom_scale", &Self::bloom_scale );
    type.Field( "time_factor", &Self::time_factor );
    type.Field( "duration", &Self::duration );
    type.Field( "fade_in_time", &Self::fade_in_time );
    type.Field( "fade_out_time", &Self::fade_out_time );
    type.Field( "delay", &Self::delay );
    type.Field( "timer", &Self::timer );
}

static const bool s_filed =
    FileTypes<CameraShakeState, CameraFeedbackShakeState>() &&
    FileComponents<FollowCameraControllerComponent, FreeLookCameraControllerComponent, CameraShakeComponent,
        CameraFeedbackShakeComponent, ShockWaveComponent, TimeWarpComponent>();

} // namespace Vorl
