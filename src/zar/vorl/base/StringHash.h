#pragma once

#include <compare>
#include <cstdint>
#include <string_view>

namespace Vorl
{

/// A text that somebody else owns: UTF-8 bytes and their count.
using UtfStringView = std::string_view;

/// The 32-bit FNV-1a hash of a text, each byte taken as a signed number. Compiled-in and stored hashes rely
/// on exactly this. It is the key of tables of names, and every reflected type is known by it.
class StringHash
{
public:
    /// The hash of the empty text.
    static constexpr std::uint32_t cEmptyText = 0x811C9DC5;

    constexpr StringHash() = default;

    constexpr StringHash( UtfStringView text )
        : m_hash( CalcHash( text ) )
    {
    }

    constexpr StringHash( const char* text )
        : m_hash( CalcHash( text ) )
    {
    }

    constexpr explicit StringHash( std::uint32_t hash )
        : m_hash( hash )
    {
    }

    static constexpr std::uint32_t CalcHash( UtfStringView text )
    {
        std::uint32_t hash = cEmptyText;
        for ( const char byte : text )
            hash = ( hash ^ std::uint32_t( std::int32_t( static_cast<signed char>( byte ) ) ) ) * 16777619u;
        return hash;
    }

    constexpr std::uint32_t GetHash() const { return m_hash; }

    /// Whether it stands for no text: never set, or made from an empty one.
    constexpr bool IsEmpty() const { return m_hash == 0 || m_hash == cEmptyText; }

    constexpr auto operator<=>( const StringHash& ) const = default;

    std::uint32_t m_hash = 0; // public, so that it can be described as a field
};

/// A text's StringHash folded to 16 bits; reflected fields are keyed by it.
constexpr std::uint16_t ComputeStringHash16( UtfStringView text )
{
    const std::uint32_t hash = StringHash::CalcHash( text );
    return std::uint16_t( ( hash >> 16 ) ^ hash );
}

} // namespace Vorl
