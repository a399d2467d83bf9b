#include <vorl/gui/text/FontCache.h>

#include <vorl/gui/definition/GuiResources.h>
#include <vorl/gui/text/Font.h>

namespace Vorl
{

SharedPtr<Font> FontCache::Get( IdString name )
{
    if ( const auto found = m_found.find( name ); found != m_found.end() )
        return found->second;
    UtfStringView file = name.GetString();
    if ( file.ends_with( "df" ) )
        file.remove_suffix( 2 );
    if ( const SharedPtr<Font> font = ResourceManager::Instance()->LoadOnce<Font>( IdString( file ), false ) )
        return m_found[name] = font;

    const auto [system, isNew] = m_systemFonts.try_emplace( IdString( file ) );
    if ( isNew && !( system->second = Font::OpenSystemFont( file ) ) )
        Assert( Message( "ERROR: there is no font '", file, "', and the system has none in its place" ) );
    return m_found[name] = system->second;
}

} // namespace Vorl
