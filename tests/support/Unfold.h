#pragma once

#include <string>
#include <string_view>

/// Key-value text from a form that fits on one line: ";" stands for a line break, and braces need no lines of their
/// own. What is in quotation marks stays as it is.
///
///     Unfold( "light { type spot; range 4 }" )
inline std::string Unfold( std::string_view text )
{
    std::string lines;
    bool isQuoted = false;
    for ( const char c : text )
    {
        isQuoted ^= c == '"';
        if ( !isQuoted && ( c == '{' || c == '}' ) )
            lines += { '\n', c, '\n' };
        else
            lines += c == ';' && !isQuoted ? '\n' : c;
    }
    return lines + "\n";
}
