#pragma once

#include <vorl/base/IdString.h>
#include <vorl/math/Vector3.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// Where a game keeps how hard each group may shake the camera.
inline constexpr char cCameraShakeMaxPowerTable[] = "scripts/camera_shakes/camera_shake_max_power.csv";

/// A source of shaking for the cameras around it.
struct CameraShakeComponent
{
    IdString group;
    float time = 0;
    float duration = 2;
    float power = 10;
    float radius = 10;
    float falloff_radius = 0;
    float frequency = 30;

    static void Describe( TypeBuilder<CameraShakeComponent>& type );
};

/// A single kick, as of a weapon.
struct CameraFeedbackShakeComponent
{
    float duration = 2;
    float power = 10;

    static void Describe( TypeBuilder<CameraFeedbackShakeComponent>& type );
};

/// Where a shaking camera comes from and goes to.
struct CameraShakeState
{
    Math::Vector3 dst_direction;
    Math::Vector3 src_direction;
    float dst_shake_power = 0;
    float src_shake_power = 0;
    float interpolation_time = 0;
    float cumulated_time = 0;

    static void Describe( TypeBuilder<CameraShakeState>& type );
};

/// How far a kick has got.
struct CameraFeedbackShakeState
{
    Math::Vector3 dir{ 1, 0, 0 };
    float power = 0;
    float duration = 0;
    float progress = 0;

    static void Describe( TypeBuilder<CameraFeedbackShakeState>& type );
};

/// A wave that spreads from an entity.
struct ShockWaveComponent
{
    std::uint32_t power = 0;
    float speed = 0;
    float radius = 0;
    bool unlimited = false;

    static void Describe( TypeBuilder<ShockWaveComponent>& type );
};

} // namespace Vorl
