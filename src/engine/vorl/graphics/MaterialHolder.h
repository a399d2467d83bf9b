#pragma once

#include <vorl/resource/ResourceHolder.h>

namespace Vorl
{

class Material;

/// Refers to a material, which is stored by its name.
using MaterialHolder = ResourceHolder<Material>;

} // namespace Vorl
