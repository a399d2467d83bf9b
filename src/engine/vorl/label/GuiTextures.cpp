#include <vorl/label/GuiTextures.h>

#include <OgrePass.h>
#include <OgreTextureManager.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <contrib/ogre/material/PassRecord.h>
#include <contrib/ogre/texture/FileTexture.h>
#include <vorl/gui/GuiMedia.h>
#include <vorl/gui/definition/GuiResources.h>
#include <vorl/gui/text/GlyphAtlas.h>
#include <vorl/material/Material.h>
#include <vorl/material/Texture.h>

namespace Vorl
{

namespace
{

SharedPtr<Texture> LoadPictureFile( IdString name )
{
    for ( const char* extension : cGuiPictureExtensions )
        if ( auto file = ResourceManager::Instance()->LoadOnce<Texture>(
                 IdString( Message( name.GetString(), '.', extension ).View() ), false ) )
            return file;
    return nullptr;
}

GuiTextures::Brush GetBrush( const PassRecord& pass, GuiPaint paint, int frame, float seconds )
{
    if ( pass.units.empty() || !pass.units[0].GetTexture() )
    {
        const Ogre::ColourValue& diffuse = pass.GetPass().getDiffuse();
        return { .tint = { diffuse.r, diffuse.g, diffuse.b, diffuse.a } };
    }
    const UnitRecord& unit = pass.units[0];
    return { unit.externalSource.type.empty() ? paint : GuiPaint::Film,
        unit.duration > 0 ? &unit.GetTexture( seconds )
                          : &unit.frames[std::clamp( frame, 0, int( unit.frames.size() ) - 1 )] };
}

bool IsReplaced( const Resource* resource )
{
    return resource && resource->GetState() == ResourceState::Replaced;
}

Ogre::TexturePtr Upload( const GlyphPage& page )
{
    const OgreLock lock;
    auto& manager = Ogre::TextureManager::getSingleton();
    const Ogre::TexturePtr texture = manager.create( "gui/glyphs", Ogre::RGN_INTERNAL );
    manager.remove( texture );
    dynamic_cast<FileTexture&>( *texture )
        .SetLevels(
            { { .format = DXGI_FORMAT_R8_UNORM, .width = GlyphPage::cSize, .height = GlyphPage::cSize },
                { page.pixels.begin(), page.pixels.end() } } );
    texture->load();
    return texture;
}

} // namespace

GuiTextures::~GuiTextures()
{
    const OgreLock lock;
    m_pages.clear();
}

GuiTextures::Brush GuiTextures::Find( const GuiDrawRun& run, float seconds )
{
    using enum GuiPaint;
    if ( run.kind == GuiDrawRun::Kind::Shape )
        return {};
    if ( run.kind == GuiDrawRun::Kind::Text )
        return { run.style->IsDistanceField() ? DistanceField : Glyphs, &FindPage( run.page ) };

    const auto& picture = FindPicture( run.material );
    const GuiPaint paint = run.isStrip   ? ( run.repeats ? RepeatedStrip : Strip )
                           : run.repeats ? RepeatedPicture
                                         : GuiPaint::Picture;
    if ( picture.file )
        return { paint, &picture.file->GetOgreTexture() };
    if ( picture.material && !picture.material->GetPasses().empty() )
        return GetBrush( *picture.material->GetPasses()[0], paint, run.frame, seconds );
    // Lines without a picture name a material that need not exist.
    return { run.kind == GuiDrawRun::Kind::Line ? Plain : paint };
}

const GuiTextures::Picture& GuiTextures::FindPicture( IdString name )
{
    const auto [entry, isNew] = m_pictures.try_emplace( name.GetStringHash() );
    Picture& picture = entry->second;
    // Once a frame, so that what has been handed out stays.
    if ( std::exchange( picture.isUsed, true ) )
        return picture;
    if ( isNew || IsReplaced( picture.material.get() ) || IsReplaced( picture.file.get() ) )
    {
        picture.material = ResourceManager::Instance()->LoadOnce<Material>( name, false );
        picture.file = picture.material ? nullptr : LoadPictureFile( name );
    }
    return picture;
}

const Ogre::TexturePtr& GuiTextures::FindPage( const SharedPtr<const GlyphPage>& page )
{
    Page& kept = m_pages[page.get()];
    if ( kept.source.expired() )
    {
        const OgreLock lock;
        kept = { page, Upload( *page ) };
    }
    return kept.texture;
}

void GuiTextures::Sweep()
{
    for ( auto entry = m_pictures.begin(); entry != m_pictures.end(); )
        entry = std::exchange( entry->second.isUsed, false ) ? std::next( entry ) : m_pictures.erase( entry );

    const auto hasEnded = []( const auto& entry ) { return entry.second.source.expired(); };
    if ( std::ranges::any_of( m_pages, hasEnded ) )
    {
        const OgreLock lock;
        for ( auto entry = m_pages.begin(); entry != m_pages.end(); )
            entry = hasEnded( *entry ) ? m_pages.erase( entry ) : std::next( entry );
    }
}

} // namespace Vorl
