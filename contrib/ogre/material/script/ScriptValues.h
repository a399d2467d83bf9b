#pragma once

#include <charconv>
#include <optional>
#include <span>

#include <OgreColourValue.h>

#include <contrib/ogre/material/script/ScriptNode.h>

namespace Vorl
{

template<class T>
struct Keyword
{
    std::string_view word;
    T value;
};

/// The words for the values of a type: `template<> inline constexpr Keyword<T> cKeywords<T>[] = { ... };`
template<class T>
inline constexpr std::nullptr_t cKeywords = nullptr;

template<>
inline constexpr Keyword<bool> cKeywords<bool>[] = { { "on", true }, { "true", true }, { "yes", true },
    { "off", false }, { "false", false }, { "no", false } };

/// What a word means; nothing when it is no T. A number may be followed by anything.
template<class T>
std::optional<T> ParseWord( std::string_view word )
{
    if constexpr ( std::is_same_v<T, std::string> )
        return T( word );
    else if constexpr ( std::is_arithmetic_v<T> && !std::is_same_v<T, bool> )
    {
        T number;
        if ( std::from_chars( word.data(), word.data() + word.size(), number ).ec == std::errc() )
            return number;
    }
    else
        for ( const Keyword<T>& keyword : cKeywords<T> )
            if ( keyword.word == word )
                return keyword.value;
    return std::nullopt;
}

/// Walks over the values of a property.
class ScriptValues
{
public:
    explicit ScriptValues( const ScriptNode& property, std::size_t first = 0 )
        : node( property )
        , m_next( first )
    {
    }

    bool AtEnd() const { return m_next >= node.values.size(); }

    /// The one that was read last; empty before the first and behind the last.
    std::string_view GetLast() const
    {
        return m_next - 1 < node.values.size() ? node.values[m_next - 1] : std::string_view();
    }

    /// Nothing when it is no T, or when there is none left.
    template<class T>
    std::optional<T> Read()
    {
        const bool isThere = !AtEnd();
        ++m_next;
        return isThere ? ParseWord<T>( GetLast() ) : std::nullopt;
    }

    /// Three numbers, and a fourth if there is a value left and `most` allows it.
    std::optional<Ogre::ColourValue> ReadColour( std::size_t most = 4 )
    {
        Ogre::ColourValue colour = Ogre::ColourValue::White;
        for ( std::size_t channel = 0; channel < most && ( channel < 3 || !AtEnd() ); ++channel )
            if ( const std::optional<float> number = Read<float>() )
                colour[channel] = *number;
            else
                return std::nullopt;
        return colour;
    }

    /// Reads as many as there are and fit; false when one is no number.
    template<class T>
    bool ReadNumbers( std::span<T> numbers )
    {
        for ( std::size_t index = 0; index < numbers.size() && !AtEnd(); ++index )
            if ( const std::optional<T> number = Read<T>() )
                numbers[index] = *number;
            else
                return false;
        return true;
    }

    /// Reports with a text in which "%w" stands for the keyword, "%v" for the value read last, and "%0" to "%9" for
    /// the values by their places.
    void Report( ScriptError error, std::string_view pattern = {} ) const;

    void Refuse( std::string_view pattern = {} ) const { Report( ScriptError::InvalidParameters, pattern ); }

    /// A value; for one that does not read, after a report, the fallback.
    template<class T>
    T ReadOr( T fallback, std::string_view pattern )
    {
        const std::optional<T> value = Read<T>();
        if ( !value )
            Refuse( pattern );
        return value.value_or( fallback );
    }

    const ScriptNode& node;
    bool endsBlock = false; ///< set where the rest of the block is not to be read

private:
    std::size_t m_next;
};

} // namespace Vorl
