#include <vorl/gui/item/GuiRootGroup.h>

#include <vorl/gui/GuiModel.h>
#include <vorl/gui/GuiScene.h>

namespace Vorl
{

GuiRootGroup::GuiRootGroup(
    SharedPtr<const GuiRootGroupDef> def, GuiScene& scene, UtfStringView name, SharedPtr<GuiModel> model )
    : GuiGroup( *def, scene )
    , m_def( std::move( def ) )
    , m_name( name )
    , m_model( std::move( model ) )
    , m_priority( m_def->priority )
{
}

GuiRootGroup::~GuiRootGroup() = default;

float GuiRootGroup::GetViewScale() const
{
    const Math::Vector2 view = m_scene.GetViewData().size, size = GetSizeIn( m_def->size );
    return IsFullScreen() && size.x > 0 && size.y > 0 ? std::min( view.x / size.x, view.y / size.y ) : 1;
}

void GuiRootGroup::LayOut()
{
    if ( !m_needsUpdate )
        return;
    static_cast<GuiItem&>( *this ).Measure();
    const Math::Vector2 view = m_scene.GetViewData().size;
    const float scale = GetViewScale();
    const Math::Vector2 room = IsFullScreen() && scale > 0 ? GetSizeIn( view / scale ) : view;
    const GuiTransform fit{ { scale, 0 }, { 0, scale }, ( view - room * scale ) / 2 };
    Arrange( room, { .transform = fit, .clip = { {}, view }, .restScale = scale }, {} );
}

bool GuiRootGroup::TakeModelChange()
{
    return m_model && std::exchange( m_seenChanges, m_model->GetChangeCount() ) != m_model->GetChangeCount();
}

} // namespace Vorl
