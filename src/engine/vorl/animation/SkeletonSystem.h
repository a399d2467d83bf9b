#pragma once

#include <vorl/world/GroupSystem.h>

namespace Vorl
{

/// Stands in place of the TransformsSynchronizeSystem in a world with bones. It makes the skeletons and graphs that
/// entities describe, runs the graphs, computes the world transforms, and puts the poses into the world.
///
///     world.AddSystem<SkeletonSystem>();
class SkeletonSystem final : public SelfAware<SkeletonSystem, GroupSystem>
{
public:
    SkeletonSystem();

    SystemPlace GetSystemPlace() const override { return SystemPlace::Transforms; }
};

} // namespace Vorl
