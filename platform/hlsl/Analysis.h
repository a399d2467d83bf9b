#pragma once

#include <platform/hlsl/Shader.h>

namespace glslang
{
class TIntermediate;
class TType;
} // namespace glslang

/// What the tree of a text that has been read tells about it.
namespace Hlsl
{

/// Nothing when there is no function of that name.
std::optional<Function> AnalyseFunction( const glslang::TIntermediate& tree, const std::string& name );

/// Fills in the inputs and outputs of the entry point.
void AnalyseParameters( const glslang::TIntermediate& tree, Shader& shader );

/// Lays a constant buffer out by the rules of HLSL; the reader's own offsets are those of another language.
Variable PackConstants( const glslang::TType& block );

} // namespace Hlsl
