#pragma once

#include <vorl/base/IdString.h>
#include <vorl/config/ConfigVariable.h>

/// The settings, flags and keys that steer drawing.
namespace Vorl
{

// Read when ray tracing is switched on.
extern ConfigVariable<int> g_bakeRcPoolSize;
extern ConfigVariable<int> g_blasRcPoolSize;
/// Read when a renderer is made.
extern ConfigVariable<int> g_disableConstantOffset;

/// By how much the view is widened in which rays see things move.
extern ConfigVariable<float> g_visibleFrustumMargin;

// Bits of user flags; 0 where there was none left.
extern const std::uint32_t g_raytracingSimulateFlag;
extern const std::uint32_t g_raytracingVisibleFlag;
extern const std::uint32_t g_decalStaticFlag;

/// Ray-tracing features of passes, and custom parameters.
namespace GraphicsKeys
{
inline constexpr IdString cVegetation = IdString::Unregistered( "vegetation" );
inline constexpr IdString cVegetationTree = IdString::Unregistered( "vegetation_tree" );
inline constexpr IdString cBendingInfo = IdString::Unregistered( "cBendingInfo" );
inline constexpr IdString cTreeInfo = IdString::Unregistered( "cTreeInfo" );
inline constexpr IdString cDissolveAmount = IdString::Unregistered( "cDissolveAmount" );
inline constexpr IdString cBurningAmount = IdString::Unregistered( "cBurningAmount" );
inline const IdString cEmissionMultiplier = "emission_multiplier";
inline const IdString cScaleVelocity = "scale_velocity";
} // namespace GraphicsKeys

} // namespace Vorl
