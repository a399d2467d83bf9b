#pragma once

#include <platform/hlsl/Shader.h>

namespace glslang
{
class TIntermediate;
class TIntermSymbol;
class TType;
struct TSourceLoc;
} // namespace glslang

/// What the tree of a text that has been read tells about it.
namespace Hlsl
{

/// The beginning of an error, as the reader writes it: "ERROR: reed.hlsl:3: ".
std::string BeginError( const glslang::TSourceLoc& place );

/// What a symbol binds, if anything. Its register is set only where the text names one.
std::optional<Binding> DescribeBinding( const glslang::TIntermSymbol& symbol );

/// The inputs or outputs that a symbol stands for, row by row.
struct Passed
{
    const glslang::TIntermSymbol* symbol = nullptr;
    std::vector<Parameter> rows;
};

std::vector<Passed> ListParameters( const glslang::TIntermediate& tree );

/// Nothing when there is no function of that name. `errors` tell what it does that no card can.
std::optional<Function> AnalyseFunction(
    const glslang::TIntermediate& tree, const std::string& name, std::string& errors );

/// Fills in the inputs and outputs of the entry point.
void AnalyseParameters( const glslang::TIntermediate& tree, Shader& shader );

/// Lays a constant buffer out by the rules of HLSL; the reader's own offsets are those of another language.
Variable PackConstants( const glslang::TType& block );

} // namespace Hlsl
