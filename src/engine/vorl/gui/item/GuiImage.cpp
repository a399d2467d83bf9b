#include <vorl/gui/item/GuiImage.h>

#include <vorl/gui/GuiManager.h>

namespace Vorl
{

GuiImage::GuiImage( const GuiImageDef& def, GuiScene& scene )
    : GuiItem( def, scene )
    , m_errorMaterial( def.error_material )
{
    SetMaterial( def.material );
}

void GuiImage::SetMaterial( IdString material )
{
    GuiManager& manager = GetScene().GetManager();
    const GuiMedia& media = manager.GetMedia();
    m_picture = media.FindPicture( m_material = material );
    static const IdString s_unnamed = GuiImageDef().material;
    if ( !m_picture && !material.IsEmpty() && material != s_unnamed )
        manager.LogNews( Message( "ERROR: there is no picture '", material.GetString(), "'" ) );
    if ( !m_picture && m_errorMaterial != material )
        m_picture = media.FindPicture( m_material = m_errorMaterial );
    SetContentSize( GetPictureSize() );
    SetNeedsShape();
}

Optional<GuiDrawRun> GuiImage::GetPictureRun() const
{
    if ( !m_picture )
        return std::nullopt;
    return GuiDrawRun{ .frame = std::max( std::min( GetImageIndex(), m_picture->frameCount - 1 ), 0 ),
        .material = m_material };
}

void GuiImage::BuildShape( GuiShape& shape )
{
    if ( const Optional<GuiDrawRun> run = GetPictureRun() )
    {
        shape.BeginRun( *run );
        shape.AddBox( GetBox(), GuiShape::cWholePicture );
    }
}

} // namespace Vorl
