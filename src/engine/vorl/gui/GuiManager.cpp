#include <vorl/gui/GuiManager.h>

#include <vorl/application/ApplicationAbstract.h>
#include <vorl/gui/definition/GuiResources.h>
#include <vorl/gui/item/GuiBar.h>
#include <vorl/gui/item/GuiMovie.h>
#include <vorl/gui/item/GuiPolyline.h>
#include <vorl/gui/item/GuiTextLine.h>

namespace Vorl
{

static GuiManager* gs_guiManager = nullptr;

static const bool s_filed = FileApplicationModule(
    ApplicationPlace::Interface, []() -> UniquePtr<ApplicationModule> { return MakeUnique<GuiManager>(); } );

template<class Item, class Def>
static std::pair<StringHash, GuiManager::ItemMaker> Maker()
{
    return { Def::cKind, []( const GuiDef& def, GuiScene& scene )
        { return MakeShared<Item>( static_cast<const Def&>( def ), scene ); } };
}

GuiManager::GuiManager()
    : m_makers{ Maker<GuiGroup, GuiGroupDef>(), Maker<GuiGroup, GuiRootGroupDef>(),
          Maker<GuiImage, GuiImageDef>(), Maker<GuiBar, GuiBarDef>(), Maker<GuiCircleBar, GuiCircleBarDef>(),
          Maker<GuiMovie, GuiMovieDef>(), Maker<GuiPolyline, GuiPolylineDef>(),
          Maker<GuiPolylineNoTexture, GuiPolylineNoTextureDef>(), Maker<GuiQuad, GuiQuadDef>(),
          Maker<GuiSolidRing, GuiSolidRingDef>(), Maker<GuiTextLine, GuiTextLineDef>(),
          Maker<GuiTextBox, GuiTextBoxDef>() }
{
    VORL_ASSERT( gs_guiManager == nullptr );
    gs_guiManager = this;
    FollowWindow();
}

GuiManager::~GuiManager()
{
    if ( gs_guiManager == this )
        gs_guiManager = nullptr;
}

GuiManager* GuiManager::Instance()
{
    return gs_guiManager;
}

SharedPtr<const GuiRootGroupDef> GuiManager::LoadDef( UtfStringView name )
{
    const SharedPtr<GuiFile> file = ResourceManager::Instance()->Load<GuiFile>( name );
    return file ? file->def : nullptr;
}

GuiRootGroup* GuiManager::OpenScreen( UtfStringView name, SharedPtr<GuiModel> model )
{
    const SharedPtr<const GuiRootGroupDef> def = LoadDef( name );
    return def ? &m_scene.AddScreen( def, name, std::move( model ) ) : nullptr;
}

GuiRootGroup* GuiManager::FindScreen( UtfStringView name ) const
{
    GuiRootGroup* found = nullptr;
    for ( const auto& screen : m_scene.GetScreens() )
        if ( screen->GetName() == name && !screen->IsRemoved() && screen.get() != m_scene.GetTooltipScreen() )
            found = screen.get();
    return found;
}

bool GuiManager::CloseScreen( UtfStringView name )
{
    GuiRootGroup* screen = FindScreen( name );
    if ( screen )
        m_scene.Remove( *screen );
    return screen != nullptr;
}

SharedPtr<GuiModel> GuiManager::GetModel( UtfStringView name )
{
    const auto found = m_models.find( name );
    return found != m_models.end() ? found->second : m_models[name] = MakeShared<GuiModel>();
}

SharedPtr<GuiItem> GuiManager::CreateItem( const GuiDef& def )
{
    const auto maker = m_makers.find( def.GetKind().View() );
    if ( maker != m_makers.end() && maker->second )
        return maker->second( def, m_scene );
    Assert(
        Message( "ERROR: no item can be made of '", def.id.View(), "', which is ", def.GetKind().View() ) );
    return nullptr;
}

void GuiManager::PlayDefaultEffect( GuiNavEvent event, GuiItem& item )
{
    if ( auto def = m_defaultEffects ? m_defaultEffects->FindByHash( GetGuiNavEventName( event ) ) : nullptr )
        GuiScript( std::move( def ), item ).Update( 0 );
}

void GuiManager::LogNews( const Message& text, std::source_location location )
{
    if ( IsLoggingEnabled() && IsNews( text.View() ) )
        LogWithLocation( text, location );
}

void GuiManager::SetViewSize( Math::Vector2 size )
{
    m_followsWindow = false;
    m_scene.SetViewSize( size );
}

void GuiManager::FollowWindow()
{
    if ( ApplicationAbstract* application = ApplicationAbstract::Instance(); application && m_followsWindow )
    {
        const DisplaySize& window = application->GetDesc().m_displaySize;
        m_scene.SetViewSize( { float( window.width ), float( window.height ) } );
    }
}

void GuiManager::Update( float seconds )
{
    FollowWindow();
    m_scene.Update( seconds );
}

} // namespace Vorl
