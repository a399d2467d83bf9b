#pragma once

#include <vorl/math/Aabb.h>

namespace Vorl
{

class SkeletonComponent;

/// A box in the world around bones as they are drawn, which reaches as far beyond them as `atRest`, the box of what they
/// move, does before they have moved. Empty without bones.
Math::Aabb GetPosedBounds( const Math::Aabb& atRest, const SkeletonComponent& bones );

} // namespace Vorl
