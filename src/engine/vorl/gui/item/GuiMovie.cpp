#include <vorl/gui/item/GuiMovie.h>

#include <vorl/gui/GuiManager.h>

namespace Vorl
{

GuiMovie::GuiMovie( const GuiMovieDef& def, GuiScene& scene )
    : GuiItem( def, scene )
    , m_material( def.material )
{
    const GuiMedia& media = scene.GetManager().GetMedia();
    if ( media.openClip )
        m_clip = media.openClip( def );
    if ( const Optional<GuiPicture> picture = media.FindPicture( m_material ) )
    {
        m_hasPicture = true;
        SetContentSize( picture->size );
    }
}

void GuiMovie::Play()
{
    if ( m_clip )
        m_clip->Play();
}

void GuiMovie::Pause()
{
    if ( m_clip )
        m_clip->Pause();
}

void GuiMovie::BuildShape( GuiShape& shape )
{
    if ( !m_hasPicture )
        return;
    shape.BeginRun( { .material = m_material } );
    shape.AddBox( GetBox(), GuiShape::cWholePicture );
}

} // namespace Vorl
