#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace Hlsl
{

/// Where the values between two stages lie, by their semantics in capitals with their index, as "TEXCOORD0".
using Locations = std::map<std::string, unsigned>;

/// A program of one stage for Vulkan, with the entry point "main". Its registers have a descriptor set for themselves.
struct Spirv
{
    std::vector<std::uint32_t> words; ///< empty for a library
    unsigned set = 0;
    /// Bindings of the first registers b, t, u and s; the others follow, all elements of an array too.
    std::array<unsigned, 4> firstBindings{};
    Locations outputs; ///< for the next stage; those of a pixel shader are its targets
    /// Which of the words tell where its inputs lie; 0 for one that is not read after all.
    std::map<std::string, std::size_t> inputs;
};

/// Lets a program find its inputs in the vertices' elements, or in the outputs of the stage before. Answers the first
/// one that nobody writes, if any.
std::string PlaceInputs( Spirv& spirv, const Locations& written );

} // namespace Hlsl
