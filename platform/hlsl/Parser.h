#pragma once

#include <platform/hlsl/Shader.h>

/// The two passes of the packaged reader of HLSL. Both tell in `errors` what is wrong, with file and line.
namespace Hlsl
{

/// Replaces the text by one that needs no includes, defines and options.
bool Preprocess( Source& source, std::string& errors );

/// Reads a preprocessed text.
std::optional<Shader> Parse( const Source& source, std::string& errors );

} // namespace Hlsl
