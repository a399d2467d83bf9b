#include <vorl/gui/item/GuiBar.h>
#include <vorl/gui/item/GuiPlainShapes.h>
#include <vorl/gui/item/GuiTextLine.h>
#include <vorl/reflection/ContainerTypes.h>

namespace Vorl
{

// Items are made from definitions alone; their descriptions are for those who look at them.
static const bool s_filed =
    FileTypes<GuiItem, GuiImage, GuiBar, GuiItemNoTexture, GuiSolidRing, GuiTextLine>();

void GuiItem::Describe( TypeBuilder<GuiItem>& type )
{
    type.Field( "id", &GuiItem::m_id );
    type.Field( "color", &GuiItem::m_color );
    type.Field( "offset", &GuiItem::m_offset );
    type.Field( "scale", &GuiItem::m_scale );
    type.Field( "rotation", &GuiItem::m_rotation );
    type.Field( "size", &GuiItem::m_size );
    type.Field( "visible", &GuiItem::m_isVisible );
    type.RestIsRunTime();
}

void GuiImage::Describe( TypeBuilder<GuiImage>& type )
{
    type.Base<GuiItem>().RestIsRunTime().Field( "material", &GuiImage::m_material );
}

void GuiBar::Describe( TypeBuilder<GuiBar>& type )
{
    type.Base<GuiImage>().RestIsRunTime().Field( "values", &GuiBar::m_values );
}

void GuiItemNoTexture::Describe( TypeBuilder<GuiItemNoTexture>& type )
{
    type.Base<GuiItem>().RestIsRunTime().Field( "material", &GuiItemNoTexture::m_material );
}

void GuiSolidRing::Describe( TypeBuilder<GuiSolidRing>& type )
{
    type.Base<GuiItemNoTexture>().RestIsRunTime().Field( "hole", &GuiSolidRing::m_hole );
}

void GuiTextLine::Describe( TypeBuilder<GuiTextLine>& type )
{
    type.Base<GuiItem>().RestIsRunTime().Field( "content", &GuiTextLine::m_text );
}

} // namespace Vorl
