#pragma once

#include <vorl/data/PTree.h>
#include <vorl/skeleton/Skeleton.h>

namespace Vorl
{

/// Fills a skeleton from the bytes of a ".skeleton" file, as the converter writes them. Throws what is wrong
/// with them. What the format lacks stands in the ".rig" file beside it, which need not be there:
///
///     mirror_axis x
///     mirror_pairs
///     {
///         left_arm right_arm
///     }
///
/// Its block "markers" holds one for each animation, that one for each track, and that lines of a marker's name
/// and its time.
void ReadSkeleton( Skeleton& skeleton, UtfStringView bytes, const PTree& rig );

} // namespace Vorl
