#include <vorl/gui/navigation/GuiNavigator.h>

#include <vorl/action/ActionStacks.h>
#include <vorl/gui/GuiManager.h>
#include <vorl/gui/navigation/GuiActionMapper.h>
#include <vorl/gui/navigation/GuiTextEditNode.h>
#include <vorl/input/MouseCursorManager.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

static constexpr const char* cMapperName = "gui";

static bool IsGone( const GuiItem* screen )
{
    return !screen || ( !screen->IsVisible() && screen->GetState() != GuiItemState::Hiding );
}

/// Selects the lists and tabs that it lies in as well, which will deselect it again.
static void SelectFromTop( GuiNavNode& node )
{
    for ( const GuiItem* above = node.GetItem().GetParent(); above; above = above->GetParent() )
        if ( GuiNavNode* outer = above->GetNavNode(); outer && &outer->GetMachine() != &node.GetMachine() )
        {
            SelectFromTop( *outer );
            break;
        }
    if ( node.IsShownInTree() )
        node.GetMachine().SelectNode( &node );
}

/// Their nodes may be in any machine of the screen.
static void ReportMissingShortcuts( GuiRootGroup& screen )
{
    for ( const auto& [code, path] : screen.GetDef().shortcuts )
    {
        bool isFound = false;
        screen.Visit(
            [&]( GuiItem& item ) { isFound |= item.GetNavNode() && item.GetNavNode()->GetPath() == path; } );
        if ( !isFound )
            screen.LogFault( Message( "ERROR: there is no node '", path.View(), "' in ",
                screen.GetIdText().View(), " for the shortcut ", GuiInputCodeName( code ) ) );
    }
}

GuiNavigator::GuiNavigator( GuiScene& scene )
    : m_scene( scene )
    , m_mapper( MakeShared<GuiActionMapper>() )
{
}

GuiNavigator::~GuiNavigator()
{
    if ( m_stack )
        m_stack->RemoveMapper( cMapperName );
}

bool GuiNavigator::KeepsSelection() const
{
    return m_mapper->KeepsSelection();
}

void GuiNavigator::SetEditedField( GuiTextEditNode* field )
{
    m_editedField = field;
    m_mapper->SetTakesKeyboard( field );
}

bool GuiNavigator::IsAcceptDown() const
{
    return m_mapper->IsAcceptDown();
}

Vector<InputEvent> GuiNavigator::TakeTypedAhead()
{
    return m_typedAhead ? m_typedAhead->TakeRest() : Vector<InputEvent>();
}

void GuiNavigator::AddScreen( GuiRootGroup& screen )
{
    const GuiScene::UpdateScope scope( m_scene );
    screen.m_navMachine =
        MakeShared<GuiNavMachine>( screen.GetDef().navigation, screen.GetDef().shortcuts, screen );
    ReportMissingShortcuts( screen );
    screen.m_navMachine->Show( this );
    UpdateFocus();
}

void GuiNavigator::Forget( GuiItem& top )
{
    if ( &top == m_focused )
        m_focused = nullptr;
    if ( GuiRootGroup* screen = top.GetRootGroup(); screen == &top && screen->m_navMachine )
        screen->m_navMachine->Clear();
    top.Visit(
        [this]( GuiItem& item )
        {
            if ( GuiNavNode* node = item.GetNavNode() )
            {
                node->Detach();
                NoteLostNode();
            }
        } );
}

void GuiNavigator::UpdateFocus()
{
    GuiRootGroup* top = nullptr;
    for ( const auto& screen : m_scene.GetScreens() )
        if ( screen->IsVisible() && screen->m_navMachine && screen->m_navMachine->WantsInput() )
            top = screen.get();
    if ( top && !m_stack )
    {
        m_mapper->Restart();
        m_stack = GetActionMapperStack( "" );
        m_stack->AddMapper( cMapperName, m_mapper, ACTION_LAYER_MENU );
        m_typedAhead = MakeShared<GuiTypedAhead>( *m_mapper );
    }
    else if ( !top && m_stack )
    {
        std::exchange( m_stack, nullptr )->RemoveMapper( cMapperName );
        m_typedAhead.reset();
    }
    GuiRootGroup* last = std::exchange( m_focused, top );
    if ( last == top )
        return;
    if ( m_editedField )
        m_editedField->StopEditing();
    if ( last )
        last->GetNavMachine().SetFocused( false );
    if ( top && top == m_focused )
    {
        top->GetNavMachine().SetKeepSelection( KeepsSelection() );
        top->GetNavMachine().SetFocused( true );
        m_mapper->RepeatPointer();
    }
}

void GuiNavigator::Update( float seconds )
{
    // A popup that the program has closed or hidden counts as cancelled.
    for ( std::size_t i = m_popups.size(); i-- > 0; )
        if ( i < m_popups.size() && IsGone( m_popups[i].screen.lock().get() ) )
            m_popups[i].button->GuiButtonNode::HandleInput( GUI_CANCEL, 1 );
    UpdateFocus();
    const GuiFrameContext context{ m_scene.GetViewData() };
    const SharedPtr<GuiTypedAhead> typedAhead = m_typedAhead; // a press may close the last screen
    if ( typedAhead )
        typedAhead->BeginFrame();
    if ( m_mapper->FollowPointer(
             typedAhead ? typedAhead->GetPointer() : MouseCursorManager::Instance()->GetPointerPosition() ) )
        m_scene.SetPointer( m_mapper->GetPointer() );
    if ( std::exchange( m_hasLostNodes, false ) )
    {
        m_scene.LayOut();
        m_mapper->RepeatPointer();
    }
    if ( m_focused && typedAhead )
        m_mapper->FeedGuiNavInput( m_focused->GetNavMachine(), m_scene, seconds, *typedAhead );
    if ( m_editedField )
        m_editedField->Update( seconds, context );
    for ( const auto& screen : Vector<SharedPtr<GuiRootGroup>>( m_scene.GetScreens() ) )
        if ( screen->IsVisible() )
            screen->GetNavMachine().Update( seconds, context );
    UpdateFocus();
}

bool GuiNavigator::OpenPopup( UtfStringView guiId, UtfStringView confirmationNode, GuiButtonNode& button )
{
    const SharedPtr<const GuiRootGroupDef> file = GuiManager::LoadDef( guiId );
    if ( !file )
        return false;
    const auto def = MakeShared<GuiRootGroupDef>( *file );
    def->priority = std::max( def->priority, m_scene.GetScreens().back()->GetPriority() );
    GuiRootGroup& screen = m_scene.AddScreen( def, guiId, button.GetItem().GetRootGroup()->m_model );
    if ( button.IsDetached() )
    {
        m_scene.Remove( screen );
        return false;
    }
    m_popups.push_back( { screen.GetWeak(), &button } );

    const auto answerWith = [&]( UtfStringView path, GuiInputCode code )
    {
        auto* node = screen.GetNavMachine().Find<GuiButtonNode>( path );
        if ( node )
            node->GetActivationCallbacks().Add( [this, &screen, code] { return Answer( &screen, code ); } );
        else
            Assert( Message( "ERROR: the popup '", guiId, "' has no button '", path, "'" ) );
    };
    answerWith( confirmationNode, GUI_ACCEPT );
    // The pointer needs something to say no with.
    if ( const auto cancel = def->shortcuts.find( GUI_CANCEL ); cancel != def->shortcuts.end() )
        answerWith( cancel->second, GUI_CANCEL );
    return true;
}

bool GuiNavigator::Answer( const GuiItem* screen, GuiInputCode code )
{
    const auto popup =
        std::ranges::find( m_popups, screen, []( const Popup& each ) { return each.screen.lock().get(); } );
    if ( !screen || popup == m_popups.end() )
        return false;
    popup->button->HandleInput( code, 1 );
    return true;
}

bool GuiNavigator::HandleInput( GuiInputCode code, float value )
{
    return code == GUI_CANCEL && value != 0 && Answer( m_focused, code );
}

void GuiNavigator::ClosePopup( GuiButtonNode& button )
{
    const auto popup = std::ranges::find( m_popups, &button, &Popup::button );
    if ( popup == m_popups.end() )
        return;
    const SharedPtr<GuiItem> screen = popup->screen.lock();
    m_popups.erase( popup );
    if ( screen )
        m_scene.Remove( *screen );
    if ( button.IsDetached() )
        return;
    // It goes on as the selected button that it was.
    UpdateFocus();
    SelectFromTop( button );
}

} // namespace Vorl
