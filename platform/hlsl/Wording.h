#pragma once

#include <cctype>
#include <string>

namespace Hlsl
{

inline bool IsWordPart( unsigned char character )
{
    return std::isalnum( character ) || character == '_';
}

/// Says in other words what the reader does not know, in a preprocessed text. Each line stays where it is.
void CorrectWording( std::string& text );

} // namespace Hlsl
