#pragma once

#include <platform/hlsl/Shader.h>

/// The two passes of the packaged reader of HLSL. Both tell in `errors` what is wrong, with file and line. It crashes
/// on some texts and takes endless time or memory for others, so a new text is first read in a copy of this process.
namespace Hlsl
{

inline constexpr const char* cNoAnswer = "this text crashes the compiler, or is too much for it";

/// Builds the tables that all passes share, once. What copies of this process build ends with them.
void PrepareReader();

/// Replaces the text by one that needs no includes, defines and options.
bool Preprocess( Source& source, std::string& errors );

/// Reads a preprocessed text, analyses it, and translates what is no library.
std::optional<Shader> Parse( const Source& source, std::string& errors );

} // namespace Hlsl
