#pragma once

#include <vorl/scene/CameraSceneInfo.h>

namespace Vorl
{

/// Takes a copy of the newer state's camera, with its lights and shadow views, back towards the older state's: to
/// there for a weight of 0. What the older one lacks stays, and so does a camera that has jumped.
void BlendCamera( const CameraSceneInfo& older, CameraSceneInfo& camera, float weight );

} // namespace Vorl
