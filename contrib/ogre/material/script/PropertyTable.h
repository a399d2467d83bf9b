#pragma once

#include <algorithm>
#include <tuple>

#include <contrib/ogre/material/script/PropertyNote.h>
#include <contrib/ogre/material/script/ScriptValues.h>

/// The properties of a kind of block are rows of a table: a keyword, its form, and a setter whose parameters say what
/// the values are. Behind that people are told what it does, and what it takes where the parameters do not say it.
///
///     constexpr PropertyRow<PassTarget> cRows[] = {
///         { "depth_write", cOneValue, Call<&Ogre::Pass::setDepthWriteEnabled>(), "hides what is behind" },
///         { "depth_bias", cBias, []( Ogre::Pass& pass, float bias, std::optional<float> slope ) { ... } },
///         { "fog_override", cFog, []( Ogre::Pass& pass, ScriptValues& values ) { ... } }, // reads them itself
///     };
namespace Vorl
{

/// How many values a property takes, and what it is told otherwise, in the patterns of ScriptValues::Report.
struct PropertyForm
{
    static constexpr std::size_t cAny = std::size_t( -1 );

    ScriptError whenTooFew;
    std::size_t most = cAny;
    std::string_view tooMany;
    std::string_view invalid;
    std::size_t least = 1;
    std::string_view tooFew;
    bool tooFewEndsBlock = false;

    /// Reports what is wrong with their number.
    bool Accepts( ScriptValues& values ) const
    {
        const std::size_t count = values.node.values.size();
        if ( count < least )
            values.Report( whenTooFew, tooFew );
        else if ( count > most )
            values.Report( ScriptError::FewerParametersExpected, tooMany );
        values.endsBlock = count < least && tooFewEndsBlock;
        return count >= least && count <= most;
    }
};

/// The form of a property with one word, or one number.
constexpr PropertyForm OneWord(
    std::string_view invalid, std::string_view tooMany = "%w must have at most 1 argument" )
{
    return { ScriptError::StringExpected, 1, tooMany, invalid };
}

constexpr PropertyForm OneNumber( std::string_view invalid )
{
    return { ScriptError::NumberExpected, 1, "%w must have at most 1 argument", invalid };
}

inline constexpr PropertyForm cOneValue = OneWord( "%v is not a valid value for %w" );

/// Setters that call a function, call a member function, and assign to a member.
template<auto Function>
struct Use;

template<class Object, class... Values, void ( *Function )( Object, Values... )>
struct Use<Function>
{
    void operator()( Object object, Values... values ) const { Function( object, values... ); }
};

template<auto Member>
struct Call;

template<class Class, class... Values, void ( Class::*Function )( Values... )>
struct Call<Function>
{
    void operator()( Class& object, Values... values ) const { ( object.*Function )( values... ); }
};

template<auto Member>
struct Assign;

template<class Class, class Value, Value Class::*Member>
struct Assign<Member>
{
    void operator()( Class& object, Value value ) const { object.*Member = value; }
};

/// In words, what a script writes for a value of the type.
template<class Value>
std::string TellValue()
{
    if constexpr ( std::is_same_v<Value, Ogre::ColourValue> )
        return "colour";
    else if constexpr ( std::is_same_v<Value, std::string> )
        return "name";
    else if constexpr ( std::is_same_v<Value, bool> )
        return "`on` or `off`";
    else if constexpr ( std::is_arithmetic_v<Value> )
        return std::is_integral_v<Value> ? "whole number" : "number";
    else if constexpr ( requires { typename Value::value_type; } )
        return "perhaps a " + TellValue<typename Value::value_type>();
    else
    {
        std::string words;
        for ( const Keyword<Value>& keyword : cKeywords<Value> )
            words.append( words.empty() ? "`" : ", `" ).append( keyword.word ) += '`';
        return words;
    }
}

template<class Target>
class PropertyRow
{
public:
    template<class Setter>
    constexpr PropertyRow( std::string_view keyword, const PropertyForm& form, Setter,
        const char* meaning = nullptr, const char* takes = nullptr )
        : word( keyword )
        , m_form( form )
        , m_meaning( meaning )
        , m_takes( takes )
        , m_tellValues( []() { return TellValues( &Setter::operator() ); } )
        , m_set( []( Target& target, ScriptValues& values )
              { return Set( &Setter::operator(), target, values ); } )
    {
    }

    /// False when the setter was not called. What the library throws is reported.
    bool Apply( Target& target, ScriptValues& values ) const
    {
        if ( !m_form.Accepts( values ) )
            return false;
        try
        {
            if ( m_set( target, values ) )
                return true;
            values.Refuse( m_form.invalid );
        }
        catch ( const std::exception& exception )
        {
            values.node.Report( ScriptError::InvalidParameters, exception.what() );
        }
        return false;
    }

    PropertyNote GetNote() const
    {
        return { std::string( word ), m_takes ? m_takes : m_tellValues(), m_meaning };
    }

    std::string_view word;

private:
    template<class Setter, class Object, class... Values>
    static std::string TellValues( void ( Setter::* )( Object, Values... ) const )
    {
        std::string text;
        if constexpr ( !( std::is_same_v<Values, ScriptValues&> || ... ) )
            ( text.append( text.empty() ? "" : ", " ).append( TellValue<std::decay_t<Values>>() ), ... );
        return text;
    }

    template<class Value>
    static bool Read( ScriptValues& values, Value& value )
    {
        std::optional<Value> read;
        if constexpr ( std::is_same_v<Value, Ogre::ColourValue> )
            read = values.ReadColour();
        else if constexpr ( std::is_same_v<Value, unsigned short> )
            read = values.Read<std::uint32_t>();
        else
            read = values.Read<Value>();
        if ( read )
            value = *read;
        return read.has_value();
    }

    template<class Value>
    static bool Read( ScriptValues& values, std::optional<Value>& value )
    {
        return values.AtEnd() || Read( values, value.emplace() );
    }

    template<class Setter, class Object, class... Values>
    static bool Set( void ( Setter::* )( Object, Values... ) const, Target& target, ScriptValues& values )
    {
        if constexpr ( ( std::is_same_v<Values, ScriptValues&> && ... ) )
            Setter()( target, values );
        else
        {
            std::tuple<std::decay_t<Values>...> read;
            if ( !std::apply( [&]( auto&... value ) { return ( Read( values, value ) && ... ); }, read ) )
                return false;
            std::apply( [&]( auto&... value ) { Setter()( target, value... ); }, read );
        }
        return true;
    }

    PropertyForm m_form;
    const char* m_meaning;
    const char* m_takes;
    std::string ( *m_tellValues )();
    bool ( *m_set )( Target&, ScriptValues& );
};

template<class Rows>
std::vector<PropertyNote> GetNotes( const Rows& rows )
{
    std::vector<PropertyNote> notes;
    for ( const auto& row : rows )
        notes.push_back( row.GetNote() );
    return notes;
}

/// Null when the table does not have the property.
template<class Rows>
const auto* FindRow( const Rows& rows, const ScriptNode& property )
{
    const auto found = std::ranges::find( rows, property.word, []( const auto& row ) { return row.word; } );
    return found == std::end( rows ) ? nullptr : &*found;
}

/// Applies the properties of a block in their order. Each child is first offered to `translate`, which answers whether
/// it has taken it; what nobody takes is reported.
template<class Rows, class Target, class Translate>
void TranslateBlock( const ScriptNode& block, const Rows& rows, Target& target, Translate translate )
{
    for ( const ScriptNode& child : block.children )
    {
        if ( translate( child ) )
            continue;
        ScriptValues values( child );
        if ( const auto* row = child.isBlock ? nullptr : FindRow( rows, child ) )
            row->Apply( target, values );
        else
            child.ReportUnknown();
        if ( values.endsBlock )
            return;
    }
}

} // namespace Vorl
