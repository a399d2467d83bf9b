#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

/// How the engine walks UTF-8 text. The lead byte alone tells how long a sequence is; a byte that leads
/// none counts as a code point of its own, and so does a sequence cut short by the end. Nothing is read past
/// the end of a text, and a NUL byte ends it as well.
namespace Vorl
{

/// The number of bytes that a lead byte announces.
constexpr std::size_t Utf8SequenceLength( char lead )
{
    const auto byte = static_cast<unsigned char>( lead );
    if ( byte < 0xC0 || byte >= 0xF8 )
        return 1;
    return byte < 0xE0 ? 2 : byte < 0xF0 ? 3 : 4;
}

/// Steps over the code point at `cursor`, at most to `end` or to a NUL byte. Without an end only the latter
/// ends the text.
constexpr const char* Utf8Advance( const char* cursor, const char* end )
{
    std::size_t length = Utf8SequenceLength( *cursor );
    do
        ++cursor;
    while ( --length > 0 && cursor != end && *cursor != 0 );
    return cursor;
}

/// Where code point `count` of a text begins; the text's end if it has fewer.
std::size_t Utf8ByteOffset( std::string_view text, std::size_t count );

/// The number of code points of a text.
std::size_t Utf8Length( std::string_view text );

/// The code point at `cursor`, which is moved behind it.
char32_t Utf8DecodeCodePoint( const char*& cursor, const char* end );

/// One code point as UTF-8.
struct Utf8CodePoint
{
    char bytes[4];
    std::uint32_t size;

    operator std::string_view() const { return { bytes, size }; }
};

Utf8CodePoint EncodeUtf8CodePoint( char32_t codePoint );

enum class SetSearch
{
    FirstOf,
    FirstNotOf
};

/// The byte offset of the first code point that is (or is not) among those of `set`; npos if there is none.
std::size_t Utf8FindInSet( std::string_view text, std::string_view set, SetSearch search );

} // namespace Vorl
