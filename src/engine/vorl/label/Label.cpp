#include <vorl/label/Label.h>

#include <vorl/data/PTree.h>
#include <vorl/gui/GuiManager.h>
#include <vorl/gui/definition/GuiImageDef.h>
#include <vorl/gui/definition/GuiResources.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

using Math::Vector2;

static constexpr const char* cScreenId = "label";

/// The screen of no file is called so.
static constexpr const char* cScreenName = "entity/label";

/// A copy of a screen, or a screen around the copy of an item, which leaves its place to the screen.
static SharedPtr<GuiRootGroupDef> ToScreen( const GuiDef& def )
{
    if ( const auto* root = dynamic_cast<const GuiRootGroupDef*>( &def ) )
        return MakeShared<GuiRootGroupDef>( *root );
    const SharedPtr<GuiDef> item = def.Clone();
    if ( !item )
    {
        Assert( Message( "ERROR: no label can be made of '", def.id.View(), "', which is no kind of item" ) );
        return nullptr;
    }
    const auto screen = MakeShared<GuiRootGroupDef>( cScreenId );
    screen->offset = std::exchange( item->offset, {} );
    item->alignment = item->anchor = GuiAlignment::TopLeft;
    item->parent = screen.get();
    screen->children[item->id] = item;
    return screen;
}

/// Its item is read as that of a file, and so has the same defaults.
static SharedPtr<GuiRootGroupDef> MakeScreenOfOne( UtfStringView kind, UtfStringView material )
{
    PTree node;
    PTree& item = node.AddChild( "item" );
    WriteGuiKey( item, "type", kind.empty() ? GuiImageDef::cKind : kind );
    WriteGuiKey( item, "material", material, "" );
    const auto screen = MakeShared<GuiRootGroupDef>( cScreenId );
    return screen->GuiGroupDef::Load( node ) ? screen : nullptr;
}

static SharedPtr<GuiRootGroupDef> MakeScreen( const GuiComponent& component )
{
    if ( component.def )
        return ToScreen( *component.def );
    if ( !component.defName.empty() )
    {
        const SharedPtr<const GuiRootGroupDef> file = GuiManager::LoadDef( component.defName );
        return file ? ToScreen( *file ) : nullptr;
    }
    if ( component.type.empty() && component.material.empty() )
        return nullptr;
    return MakeScreenOfOne( component.type, component.material );
}

static SharedPtr<Resource> FindFile( const GuiComponent& component )
{
    return component.def || component.defName.empty()
               ? nullptr
               : ResourceManager::Instance()->FindResource(
                     component.defName.View(), GetTypeHash<GuiFile>() );
}

/// In pixels. What is behind the camera lies beyond the edge of the view, on the side towards which one has to turn.
static Vector2 Project( const Math::Vector4& point, const GuiViewData& view )
{
    constexpr float cNearest = 1e-4f, cBeyondTheEdge = 2;
    const Vector2 across( point.x, point.y );
    if ( point.w > cNearest )
        return view.ToPixels( across / point.w );
    const float longer = std::max( std::abs( across.x ), std::abs( across.y ) );
    return view.ToPixels( ( longer > cNearest ? across / longer : Vector2( 0, -1 ) ) * cBeyondTheEdge );
}

/// What a screen covers, counted from its offset.
static Math::Aabb2 GetExtent( const GuiRootGroup& screen )
{
    const Vector2 size = screen.GetSize() * screen.GetScale();
    const Vector2 corner = Vector2() - size * GetAlignmentPoint( screen.GetDef().alignment );
    return { Min( corner, corner + size ), Max( corner, corner + size ) };
}

Label::Label( GuiManager& gui, const GuiComponent& component, const Database& values )
    : m_source( component )
    , m_model( component.useDatabaseComponent ? MakeShared<GuiModel>() : nullptr )
{
    m_file = FindFile( component );
    const SharedPtr<GuiRootGroupDef> def = MakeScreen( component );
    if ( !def )
        return;
    m_wasOpened = true;
    def->full_screen = 0;
    def->priority = cPriority + component.order;
    def->anchor = GuiAlignment::TopLeft;
    def->alignment = component.alignment;
    m_ownOffset = def->offset;
    m_ownScale = std::exchange( def->scale, def->scale * component.scale );
    m_ownVisibility = std::exchange( def->visible, false );
    if ( const auto bind = def->bindings.find( UtfString( "visible" ) ); bind != def->bindings.end() )
    {
        m_visibilityBind = bind->second;
        def->bindings.erase( bind );
    }
    ShowValues( values );
    m_screen = gui.GetScene().AddScreen( def, cScreenName, m_model ).GetWeak();
}

Label::~Label()
{
    if ( GuiRootGroup* screen = GetScreen() )
        screen->GetScene().Remove( *screen );
}

bool Label::IsMadeFrom( const GuiComponent& component ) const
{
    // A file that was broken is loaded in its place once it is mended; a sound one is replaced.
    if ( m_file && ( m_wasOpened ? m_file->GetState() == ResourceState::Replaced : m_file->IsLoaded() ) )
        return false;
    if ( !m_file && FindFile( component ) )
        return false; // it has come since
    const auto makings = []( const GuiComponent& each )
    {
        return std::tie(
            each.def, each.defName, each.type, each.material, each.alignment, each.useDatabaseComponent );
    };
    return makings( component ) == makings( m_source );
}

GuiRootGroup* Label::GetScreen() const
{
    const SharedPtr<GuiItem> screen = m_screen.lock();
    return screen && !screen->IsRemoved() ? static_cast<GuiRootGroup*>( screen.get() ) : nullptr;
}

void Label::ShowValues( const Database& values )
{
    if ( !m_model || !m_model->Differs( values ) )
        return;
    m_model->Assign( values );
    if ( !m_visibilityBind )
        return;
    const auto& [field, converter] = *m_visibilityBind;
    if ( const ValueVariant* value = m_model->Find( field.View() ) )
        m_ownVisibility = GuiValueToNumber( converter ? converter->Convert( *value ) : *value ) != 0;
}

Label::Target Label::FindTarget(
    const GuiRootGroup& screen, const GuiComponent& component, const Math::Vector4& point ) const
{
    const GuiViewData& view = screen.GetScene().GetViewData();
    const Math::Aabb2 extent = GetExtent( screen );
    const Vector2 atEntity = Project( point, view );
    Vector2 place = atEntity + m_ownOffset * component.scale;

    const bool isInDepth = std::abs( point.z ) <= point.w;
    bool isShown = true;
    if ( component.mode == GUI_MODE_CLAMP || component.clampInFrustum )
    {
        isShown =
            component.mode == GUI_MODE_CLAMP || ( isInDepth && Contains( { {}, view.size }, atEntity ) );
        place = Max( Min( place, view.size - extent.max ), Vector2() - extent.min );
    }
    else
        isShown = isInDepth && Contains( { Vector2() - extent.max, view.size - extent.min }, place );
    return { place, isShown && component.visible && m_ownVisibility };
}

static bool IsFinite( const Math::Vector4& point )
{
    return std::isfinite( point.x + point.y + point.z + point.w );
}

void Label::Place( const GuiComponent& component, const Math::Vector4& point )
{
    GuiRootGroup* screen = GetScreen();
    if ( !screen || !IsFinite( point ) )
        return SetShown( false );
    screen->GetScene().SetPriority( *screen, cPriority + component.order );
    if ( const Vector2 scale = m_ownScale * component.scale; scale != screen->GetScale() )
        screen->SetScale( scale );
    const auto [offset, isShown] = FindTarget( *screen, component, point );
    // What is drawn while its "OnHide" runs goes on following.
    if ( isShown || m_isShown || screen->GetState() == GuiItemState::Hiding )
        screen->SetOffset( offset );
    SetShown( isShown );
}

bool Label::StaysHidden(
    const GuiComponent& component, const Database& values, const Math::Vector4& point ) const
{
    if ( m_isShown || ( m_model && m_model->Differs( values ) ) )
        return false;
    const GuiRootGroup* const screen = GetScreen();
    return !screen || !IsFinite( point ) ||
           ( screen->GetState() != GuiItemState::Hiding &&
               screen->GetScale() == m_ownScale * component.scale &&
               !FindTarget( *screen, component, point ).isShown );
}

// Only changes are passed on, so that the screen's own scripts may hide it.
void Label::SetShown( bool isShown )
{
    if ( std::exchange( m_isShown, isShown ) == isShown )
        return;
    if ( GuiRootGroup* screen = GetScreen() )
        screen->SetVisible( isShown );
}

} // namespace Vorl
