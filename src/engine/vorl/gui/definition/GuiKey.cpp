#include <vorl/gui/definition/GuiKeyForms.h>

#include <vorl/base/Map.h>
#include <vorl/base/SingletonFactory.h>
#include <vorl/base/SplitString.h>
#include <vorl/base/StringFormat.h>

namespace Vorl
{

const UtfString* FindGuiKey( const PTree& node, UtfStringView key )
{
    for ( const auto& [name, child] : node )
        if ( name == key && !child.HasChildren() )
            return &child.GetValue();
    return nullptr;
}

const PTree* FindGuiBlock( const PTree& node, UtfStringView name )
{
    for ( const auto& [childName, child] : node )
        if ( childName == name && child.HasChildren() && !FindGuiKey( child, "type" ) )
            return &child;
    return nullptr;
}

void ReportUnknownGuiKeys(
    const PTree& node, UtfStringView kind, const std::function<bool( UtfStringView, const PTree& )>& isKnown )
{
    if ( !IsLoggingEnabled() )
        return;
    for ( const auto& [name, child] : node )
        if ( !isKnown( name, child ) )
            LogWithLocation( Message( "`", name.View(), "` means nothing to a `", kind, "`" ) );
}

Vector<GuiKeyNote>& GetGuiKeyNotes( const char* typeName )
{
    return ( *GetSingleton<Map<UtfString, Vector<GuiKeyNote>>>() )[typeName];
}

bool IsGuiWord( UtfStringView text, UtfStringView yes, UtfStringView no )
{
    if ( text != yes && text != no && !text.empty() && IsLoggingEnabled() )
        LogWithLocation( Message( "`", text, "` is neither `", yes, "` nor `", no, "`" ) );
    return text == yes;
}

void WriteGuiKey( PTree& node, const char* key, UtfStringView text, const char* omitted )
{
    if ( !omitted || text != omitted )
        node.AddChild( key, text );
}

template<class Component>
bool ReadGuiColor( UtfStringView text, float& red, float& green, float& blue )
{
    UtfString compact;
    for ( const char character : text )
        if ( character != ' ' )
            compact += character;
    const auto parts = SplitStringAnyOf( compact, "," );
    if ( parts.size() != 3 )
        return false;
    red = float( ReadGuiNumber<Component>( parts[0] ) ) / 255;
    green = float( ReadGuiNumber<Component>( parts[1] ) ) / 255;
    blue = float( ReadGuiNumber<Component>( parts[2] ) ) / 255;
    return true;
}

template bool ReadGuiColor<std::uint16_t>( UtfStringView, float&, float&, float& );
template bool ReadGuiColor<float>( UtfStringView, float&, float&, float& );

UtfString WriteGuiColor( float red, float green, float blue )
{
    return StringFormat( "%3.0f,%3.0f,%3.0f", red * 255, green * 255, blue * 255 );
}

} // namespace Vorl
