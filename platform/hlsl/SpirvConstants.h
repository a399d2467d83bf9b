#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include <platform/hlsl/Shader.h>

namespace Hlsl
{

/// Moves the members of constant buffers to where HLSL has them. `buffers` has them by their bindings.
void PackSpirv( std::vector<std::uint32_t>& words, const std::map<unsigned, const Variable*>& buffers );

} // namespace Hlsl
