#include <vorl/gui/text/TextMarkup.h>

#include <clocale>
#include <cwctype>

#include <vorl/base/Lexical.h>
#include <vorl/base/SplitString.h>
#include <vorl/base/Utf8.h>
#include <vorl/gui/GuiModel.h>
#include <vorl/gui/definition/GuiBind.h>

namespace Vorl
{

static void Append( Vector<TextChar>& characters, UtfStringView text, Optional<Math::Vector3> color )
{
    const char* end = text.data() + text.size();
    for ( const char* cursor = text.data(); cursor < end; )
        characters.push_back( { Utf8DecodeCodePoint( cursor, end ), color } );
}

Vector<TextChar> ParsePlainText( UtfStringView text )
{
    Vector<TextChar> characters;
    Append( characters, text, {} );
    return characters;
}

/// Nothing for what is no such tag. Players' names may hold anything, so that is no fault.
static Optional<Math::Vector3> ParseColorTag( UtfStringView tag )
{
    constexpr UtfStringView cStart = "<color=";
    if ( !tag.starts_with( cStart ) )
        return std::nullopt;
    const auto parts = SplitStringAnyOf( tag.substr( cStart.size() ), ", >", true );
    std::uint16_t red = 0, green = 0, blue = 0;
    if ( parts.size() == 3 && ReadValue( parts[0], red ) && ReadValue( parts[1], green ) &&
         ReadValue( parts[2], blue ) )
        return Math::Vector3( red, green, blue ) / 255;
    return std::nullopt;
}

static const ValueVariant* Find( const GuiModel* model, StringHash key )
{
    return model ? model->Find( key ) : nullptr;
}

bool ShownField::IsIn( const GuiModel* model ) const
{
    const ValueVariant* const present = Find( model, key );
    return present ? value == *present : !value;
}

Vector<TextChar> ParseMarkup( UtfStringView text, const GuiModel* model, Vector<ShownField>& fields )
{
    Vector<TextChar> characters;
    Vector<Optional<Math::Vector3>> colors( 1 );
    for ( std::size_t close; ( close = text.find( '>' ) ) != text.npos; text.remove_prefix( close + 1 ) )
    {
        const std::size_t open = std::min( text.rfind( '<', close ), close );
        const UtfStringView tag = text.substr( open, close + 1 - open );
        Append( characters, text.substr( 0, open ), colors.back() );
        if ( tag == "<br>" )
            Append( characters, "\n", colors.back() );
        else if ( tag == "</color>" && colors.size() > 1 )
            colors.pop_back();
        else if ( const Optional<Math::Vector3> color = ParseColorTag( tag ) )
            colors.push_back( color );
        else if ( !tag.starts_with( "<$" ) )
            Append( characters, tag, colors.back() );
        else
        {
            ShownField& field = fields.emplace_back( ShownField{ tag.substr( 2, tag.size() - 3 ), {} } );
            if ( const ValueVariant* const value = Find( model, field.key ) )
            {
                field.value = *value;
                Append( characters, GuiValueToText( *value ), colors.back() );
            }
        }
    }
    Append( characters, text, colors.back() );
    return characters;
}

char32_t ToCapital( char32_t character )
{
    // The program's own locale may know no more than ASCII.
    static const locale_t unicode = newlocale( LC_CTYPE_MASK, "C.UTF-8", nullptr );
    return unicode ? towupper_l( character, unicode ) : std::towupper( character );
}

} // namespace Vorl
