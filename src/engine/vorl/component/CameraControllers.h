#pragma once

#include <vorl/entity/Entity.h>
#include <vorl/math/Aabb.h>
#include <vorl/math/Transform.h>

namespace Vorl
{

/// The settings of a camera that a game lets follow an entity.
struct FollowCameraControllerComponent
{
    Math::Aabb camera_limits;
    Math::Quaternion free_look_orientation;
    Math::Vector3 offset;
    Math::Vector3 local_offset;
    Math::Vector3 up;
    Math::Radian max_angular_speed{ 6 };
    Math::Radian pitch_angle;
    Math::Radian yaw_angle;
    float distance_to_target = 10;
    float min_distance_to_target = 0.1f;
    float max_distance_speed = 3;
    float max_panning = 0;
    Entity target;
    std::uint8_t mode = 0;
    bool inherit_target_orientation = false;

    static void Describe( TypeBuilder<FollowCameraControllerComponent>& type );
};

/// The settings of one that is flown freely.
struct FreeLookCameraControllerComponent
{
    float linear_speed = 0;
    float pitch_speed = 0;
    float yaw_speed = 0;
    float max_linear_speed = 10;
    float max_angular_speed = 15;
    std::uint8_t free_look_mode = 2;

    static void Describe( TypeBuilder<FreeLookCameraControllerComponent>& type );
};

/// Entities look along X, the cameras of a scene along -Z: a quarter turn about Y lies between.
constexpr Math::Quaternion GetCameraNodeCorrection()
{
    return { 0.70710677f, 0, -0.70710677f, 0 };
}

/// Where the node of a camera goes for an entity at that place.
constexpr Math::Transform ToCameraNodeTransform( Math::Transform transform )
{
    transform.orientation = transform.GetGaze() * GetCameraNodeCorrection();
    return transform;
}

} // namespace Vorl
