#pragma once

#include <cstdint>
#include <span>
#include <vector>

#define SPV_ENABLE_UTILITY_CODE // tells what an operation results in
#include <glslang/SPIRV/spirv.hpp>

namespace Hlsl
{

/// Calls `function` with each operation of a program and its words, the first of which tells what it is.
void ForEachInstruction( std::vector<std::uint32_t>& words, const auto& function )
{
    constexpr std::size_t cHeaderWords = 5;
    for ( std::size_t at = cHeaderWords; at < words.size(); at += words[at] >> spv::WordCountShift )
        function( spv::Op( words[at] & spv::OpCodeMask ),
            std::span( words ).subspan( at, words[at] >> spv::WordCountShift ) );
}

} // namespace Hlsl
