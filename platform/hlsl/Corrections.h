#pragma once

#include <string>

namespace glslang
{
class TIntermediate;
}

/// The reader takes some of HLSL for what it means in another language. This sets it right, before and after reading.
namespace Hlsl
{

/// Functions in HLSL that go in front of a preprocessed text, in place of the reader's own. One that the text defines
/// itself is left out.
std::string GetPrelude( const std::string& text );

/// Tells a tree who calls whom, before it is linked.
void CorrectCalls( glslang::TIntermediate& tree );

/// Changes the tree of a program of one stage.
void Correct( glslang::TIntermediate& tree );

} // namespace Hlsl
