#pragma once

#include "Nodes.h"
#include "TimeSpans.h"

namespace Fbx
{

/// Cuts the animation to its true span, with what happens between the keys at its ends.
Animation ConvertAnimation(
    const aiAnimation& source, const TimeSpans& spans, const NodeNames& nodes, const NodeReader& reader );

} // namespace Fbx
