#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace Hlsl
{

/// Where the values between two stages lie, by their semantics in capitals with their index, as "TEXCOORD0".
using Locations = std::map<std::string, unsigned>;

/// Where a translated shader finds what it reads.
struct SpirvLayout
{
    unsigned set = 0;
    /// Bindings of the first registers b, t, u and s; the others follow, all elements of an array too.
    std::array<unsigned, 4> firstBindings{};
    /// Of the vertices' elements, or the outputs of the stage before.
    Locations inputs;
};

struct Spirv
{
    std::vector<std::uint32_t> words; ///< empty when it failed; the entry point is called "main"
    Locations outputs;                ///< for the next stage; those of a pixel shader are its targets
    std::string errors;               ///< one line, such as which input nothing writes
};

/// Translates compiled code of one stage for Vulkan. Registers are those that its reflection tells.
Spirv Translate( std::string_view code, const SpirvLayout& layout );

} // namespace Hlsl
