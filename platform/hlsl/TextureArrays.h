#pragma once

namespace glslang
{
class TIntermBinary;
class TIntermediate;
} // namespace glslang

/// Arrays of textures and samplers. The card takes them apart, so only constants pick from them there.
namespace Hlsl
{

/// The first place where a variable picks from one; null when there is none.
const glslang::TIntermBinary* FindVariableAccess( const glslang::TIntermediate& tree );

/// Where a program reads what a variable picks, it gets a branch for each element. False when there is no such place.
bool BranchByElement( glslang::TIntermediate& tree );

} // namespace Hlsl
