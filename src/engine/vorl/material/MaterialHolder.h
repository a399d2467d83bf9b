#pragma once

#include <vorl/material/Material.h>
#include <vorl/resource/ResourceHolder.h>

namespace Vorl
{

/// Refers to a material, which is stored by its name.
using MaterialHolder = ResourceHolder<Material>;

} // namespace Vorl
