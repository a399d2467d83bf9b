#pragma once

#include <optional>
#include <string>

#include <platform/hlsl/Shader.h>

namespace glslang
{
class TShader;
}

namespace Hlsl
{

/// Translates what has been read of one stage for Vulkan, which changes the tree. Registers are those of its
/// function, whose samplers get to know whether they compare. Nothing when the card cannot run it; `errors` then tell
/// why, beginning with the place, or with `name` alone.
std::optional<Spirv> Translate(
    glslang::TShader& shader, const std::string& name, Function& function, std::string& errors );

} // namespace Hlsl
