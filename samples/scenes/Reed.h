#pragma once

#include "FbxScene.h"

namespace Samples
{

/// A tube of `rings` rings over a chain of bones, with two animations: it sways and nods.
FbxScene MakeReed( int bones, int sides, int rings );

} // namespace Samples
