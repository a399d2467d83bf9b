#pragma once

/// What the "physx_" settings say at the moment, within the limits in which a simulation can go on.
namespace Vorl
{

/// What takes longer in one frame is lost, so that a slow frame does not make the next one slower.
inline constexpr int cMaxPhysicsSteps = 4;

struct PhysicsSettings
{
    float stepSeconds;
    float gravity;         ///< downwards
    float bounceThreshold; ///< read when a scene is made
    float linearDamping;   ///< added to that of a body when it is made
    float angularDamping;
};

PhysicsSettings GetPhysicsSettings();

} // namespace Vorl
