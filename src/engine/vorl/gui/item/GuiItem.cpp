#include <vorl/gui/item/GuiItem.h>

#include <vorl/gui/GuiManager.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

using Math::Vector2;

GuiItem::GuiItem( const GuiDef& def, GuiScene& scene )
    : m_isVisible( def.visible )
    , m_takesHits( def.hitbox_visible )
    , m_sizeMode( def.size_mode )
    , m_alignment( GetAlignmentPoint( def.alignment ) )
    , m_anchor( GetAlignmentPoint( def.anchor ) )
    , m_offset( def.offset )
    , m_scale( def.scale )
    , m_rotation( def.rotation )
    , m_margin( def.margin )
    , m_color( def.color )
    , m_zOrder( std::isnan( def.z_order ) ? 0 : def.z_order )
    , m_scene( scene )
    , m_type( def.GetKind() )
    , m_serial( ++scene.m_lastSerial )
    , m_id( def.id )
    , m_definitionPath( def.GetPath() )
    , m_animations( def.m_animations ? def.m_animations : MakeShared<GuiAnimationTimelineDef>() )
    , m_animationGroups( def.animation_groups )
    , m_scriptDefs( def.m_scriptDefs )
{
    if ( !def.tooltip.gui_id.empty() )
        m_tooltip = MakeUnique<GuiTooltip>( def.tooltip );
    for ( const auto& [key, bind] : def.bindings )
        m_bindings.push_back( { key, bind, {} } );
}

GuiItem::~GuiItem()
{
    m_scene.m_poses.Release( m_poseSlot );
    m_scene.m_painter.NoteNewOrder();
}

GuiRootGroup* GuiItem::GetRootGroup()
{
    return m_parent ? m_parent->GetRootGroup() : dynamic_cast<GuiRootGroup*>( this );
}

UtfString GuiItem::GetPath( const GuiItem* ancestor ) const
{
    const bool isTop = !m_parent || m_parent == ancestor || !m_parent->m_parent;
    return isTop ? m_id : m_parent->GetPath( ancestor ) + "." + m_id;
}

UtfString GuiItem::GetFullPath() const
{
    return m_parent ? m_parent->GetFullPath() + "." + m_id : m_id;
}

bool GuiItem::IsNewFault( UtfStringView fault )
{
    const GuiRootGroup* screen = GetRootGroup();
    const StringHash file = screen ? screen->GetDef().fileText : StringHash();
    return m_scene.GetManager().IsNews(
        Message( GetFullPath().View(), ": ", fault, ' ', file.GetHash() ).View() );
}

void GuiItem::LogFault( const Message& fault, std::source_location location )
{
    if ( IsLoggingEnabled() && IsNewFault( fault.View() ) )
        LogWithLocation( fault, location );
}

bool GuiItem::IsShownInTree() const
{
    return m_isVisible && ( !m_parent || m_parent->IsShownInTree() );
}

void GuiItem::SetVisible( bool visible )
{
    if ( visible == m_isVisible || m_isRemoved )
        return;
    const GuiScene::UpdateScope scope( m_scene );
    EndTransition(); // first, so that the rest of its script cannot undo this call
    if ( visible == m_isVisible || m_isRemoved )
        return;
    m_isVisible = visible;
    m_scene.m_painter.NoteNewOrder();
    if ( visible )
        Show();
    else
        Hide();
}

void GuiItem::SetState( GuiItemState state )
{
    const bool wasDrawn = IsDrawn();
    m_state = state;
    if ( IsDrawn() != wasDrawn )
        m_scene.m_painter.NoteNewOrder();
}

void GuiItem::SetColor( const Math::Vector4& color )
{
    if ( std::exchange( m_color, color ) != color )
        SetNeedsUpdate();
}

void GuiItem::SetImageIndex( int index )
{
    if ( std::exchange( m_imageIndex, index ) != index )
        SetNeedsShape();
}

void GuiItem::SetNeedsUpdate()
{
    for ( GuiItem* item = this; item && !item->m_needsUpdate; item = item->m_parent )
        item->m_needsUpdate = true;
}

void GuiItem::SetNeedsShape()
{
    m_needsShape = true;
    SetNeedsUpdate();
}

void GuiItem::Invalidate()
{
    SetNeedsShape();
}

SharedPtr<const GuiAnimationGroupDef> GuiItem::FindAnimationGroup( UtfStringView name ) const
{
    for ( const auto& group : m_animationGroups )
        if ( group && group->name == name )
            return group;
    return nullptr;
}

SharedPtr<const GuiScriptDef> GuiItem::FindScript( StringHash event ) const
{
    return m_scriptDefs ? m_scriptDefs->FindByHash( event ) : nullptr;
}

GuiItem::Callbacks& GuiItem::GetCallbacks()
{
    if ( !m_callbacks )
    {
        m_callbacks = MakeUnique<Callbacks>();
        m_scene.m_itemsWithCallbacks.push_back( GetWeak() );
    }
    return *m_callbacks;
}

const GuiModel* GuiItem::GetModel()
{
    const GuiRootGroup* screen = GetRootGroup();
    return screen ? screen->m_model.get() : nullptr;
}

void GuiItem::Refresh()
{
    const GuiModel* model = m_bindings.empty() ? nullptr : GetModel();
    if ( !model )
        return;
    for ( auto binding = m_bindings.begin(); binding != m_bindings.end(); )
    {
        // Only a new value is shown, so that a change of another field does not undo what a script has done.
        const ValueVariant* value = model->Find( binding->bind.model_field.View() );
        if ( value && *value != binding->shown )
        {
            binding->shown = *value;
            const auto& converter = binding->bind.converter;
            const ValueVariant& shown = *binding->shown;
            if ( !SetProperty( binding->key, converter ? converter->Convert( shown ) : shown ) )
            {
                Assert( Message(
                    "ERROR: '", binding->key.View(), "' of ", GetFullPath().View(), " cannot be bound" ) );
                binding = m_bindings.erase( binding );
                continue;
            }
        }
        ++binding;
    }
}

bool GuiItem::SetProperty( UtfStringView key, const ValueVariant& value )
{
    if ( key == "visible" )
        SetVisible( GuiValueToNumber( value ) != 0 );
    else if ( key == "alpha" )
        SetColor( { m_color.x, m_color.y, m_color.z, GuiValueToNumber( value ) } );
    else
        return false;
    return true;
}

} // namespace Vorl
