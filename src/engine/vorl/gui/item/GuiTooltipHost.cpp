#include <vorl/gui/item/GuiTooltipHost.h>

#include <vorl/gui/GuiManager.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

using Math::Vector2;

void GuiTooltipHost::SetItem( GuiItem* item )
{
    if ( item != GetItem() )
        Close();
    m_item = item ? item->GetWeak() : std::weak_ptr<GuiItem>();
    m_waited = 0;
}

GuiRootGroup* GuiTooltipHost::GetScreen() const
{
    const auto screen = m_screen.lock();
    return screen && !screen->IsRemoved() ? screen->GetRootGroup() : nullptr;
}

void GuiTooltipHost::Close()
{
    if ( GuiRootGroup* screen = GetScreen() )
        m_scene.Remove( *screen );
    m_wasOpened = false;
    m_waited = 0;
}

void GuiTooltipHost::Update( float seconds )
{
    GuiItem* item = GetItem();
    if ( !item || !item->GetTooltip() || item->GetTooltip()->gui_id.empty() || !item->IsShownInTree() ||
         item->IsCutOff() )
        return Close();
    m_waited += seconds;
    if ( m_waited >= cDelay && !std::exchange( m_wasOpened, true ) )
        Open( *item );
    if ( GuiRootGroup* screen = GetScreen() )
        Place( *item, *screen );
}

void GuiTooltipHost::Open( GuiItem& item )
{
    const GuiTooltip tooltip = *item.GetTooltip();
    const SharedPtr<const GuiRootGroupDef> file = GuiManager::LoadDef( tooltip.gui_id );
    if ( !file )
        return;
    const GuiDef* part = tooltip.template_path.empty() ? file.get() : file->FindDef( tooltip.template_path );
    if ( !part )
        return Assert( Message(
            "ERROR: '", tooltip.gui_id.View(), "' has no template '", tooltip.template_path.View(), "'" ) );

    SharedPtr<GuiModel> model = tooltip.model;
    if ( !model )
        model = tooltip.data_source.empty() ? MakeShared<GuiModel>()
                                            : m_scene.GetManager().GetModel( tooltip.data_source );
    if ( tooltip.callback )
        tooltip.callback( *model );
    if ( GetItem() != &item )
        return;

    if ( !tooltip.attachment_path.empty() &&
         !item.GetRootGroup()->FindItemByPath( tooltip.attachment_path ) && IsLoggingEnabled() )
        LogWithLocation( Message( "ERROR: there is no item '", tooltip.attachment_path.View(),
            "' for the tooltip of ", item.GetFullPath().View() ) );

    const auto def =
        part == file.get() ? MakeShared<GuiRootGroupDef>( *file ) : MakeShared<GuiRootGroupDef>( file->id );
    def->full_screen = false;
    def->priority = std::numeric_limits<float>::infinity();
    def->anchor = GuiAlignment::TopLeft;
    def->alignment = tooltip.placement_alignment;
    def->navigation = {};
    GuiRootGroup& screen = m_scene.AddScreen( def, tooltip.gui_id, model );
    m_screen = screen.GetWeak();
    m_pointerAtOpening = m_scene.GetPointer();
    if ( const SharedPtr<GuiDef> shown = part == file.get() ? nullptr : part->Clone() )
    {
        // Where a template lies in its file, and that it is hidden there, says nothing.
        shown->parent = part->parent; // its animations are named by its path
        shown->offset = {};
        shown->alignment = shown->anchor = GuiAlignment::TopLeft;
        shown->visible = true;
        screen.AddChild( *shown );
        m_scene.LayOut();
    }
}

void GuiTooltipHost::Place( GuiItem& item, GuiRootGroup& screen ) const
{
    screen.SetScale( screen.GetDef().scale * item.GetRootGroup()->GetViewScale() );
    const GuiTooltip& tooltip = *item.GetTooltip();
    const GuiViewData& view = m_scene.GetViewData();
    const Vector2 point = GetAlignmentPoint( tooltip.placement_alignment );
    Vector2 place = view.ToPixels(
        tooltip.placement_mode == GuiPlacementMode::MouseCursor ? m_pointerAtOpening : m_scene.GetPointer() );
    if ( tooltip.placement_mode == GuiPlacementMode::TargetPath )
    {
        const GuiItem* target = item.GetRootGroup()->FindItemByPath( tooltip.attachment_path );
        if ( !target )
            target = &item;
        // It touches the target with the opposite point, and so does not cover it.
        place = target->GetViewTransform() * ( ( Vector2( 1 ) - point ) * target->GetSize() );
    }
    if ( tooltip.fit_to_screen )
    {
        const Vector2 size = screen.GetSize() * screen.GetScale();
        place = Max( Min( place - point * size, view.size - size ), Vector2() ) + point * size;
    }
    screen.SetOffset( place );
}

} // namespace Vorl
