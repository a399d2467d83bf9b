#pragma once

#include <cstdint>

#include <vorl/base/StringHash.h>

namespace Vorl
{

/// The name of something: compared as a number, readable as text. The text is kept once for the whole
/// process, so that identifiers are cheap to copy and any hash can be turned back into its text.
class IdString
{
public:
    constexpr IdString() = default;
    IdString( UtfStringView text );

    IdString( const char* text )
        : IdString( UtfStringView( text ) )
    {
    }

    /// An identifier that compares like the text without making it known.
    static constexpr IdString Unregistered( UtfStringView text )
    {
        IdString id;
        id.m_hash = StringHash::CalcHash( text );
        return id;
    }

    std::uint32_t GetHash() const { return m_hash; }

    StringHash GetStringHash() const { return StringHash( m_hash ); }

    /// Whether it names nothing: never set, or made from an empty text. Those two differ when compared.
    bool IsEmpty() const { return GetStringHash().IsEmpty(); }

    /// The text; empty for the empty identifier. An unregistered one is looked up, and reported if unknown.
    const char* GetString() const;

    /// The text registered under a hash; an unknown hash is reported and gives the empty text.
    static const char* GetString( std::uint32_t hash );

    constexpr bool operator==( const IdString& other ) const { return m_hash == other.m_hash; }

    constexpr auto operator<=>( const IdString& other ) const { return m_hash <=> other.m_hash; }

private:
    std::uint32_t m_hash = 0;
    const char* m_text = nullptr;
};

/// Makes a text known under its hash and returns the copy that lives until the process ends. The first text
/// of a hash stays.
const char* RegisterHashedString( std::uint32_t hash, UtfStringView text );

/// The text registered under a hash; an unknown hash is reported and gives the empty text.
const char* GetHashedStringText( std::uint32_t hash );

} // namespace Vorl
