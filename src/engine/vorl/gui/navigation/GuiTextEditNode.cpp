#include <vorl/gui/navigation/GuiTextEditNode.h>

#include <platform/win32/Keyboard.h>

#include <vorl/base/Utf8.h>
#include <vorl/gui/GuiScene.h>
#include <vorl/gui/item/GuiTextLine.h>
#include <vorl/gui/navigation/GuiNavigator.h>
#include <vorl/input/InputCodes.h>
#include <vorl/input/InputContext.h>
#include <vorl/input/TextInputOwnership.h>
#include <vorl/platform/Clipboard.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

using namespace Win32;

static constexpr std::u32string_view cNotInFileNames = U"/\\?%*:|\"<>.+[]\n";

GuiTextEditNode::GuiTextEditNode(
    const SharedPtr<const GuiTextEditNodeDef>& def, GuiGroup& item, GuiNavMachine& machine )
    : GuiButtonNode( def, item, machine )
    , m_field( *def )
    , m_editor(
          [this] { return GetCurrentTextItem(); }, def->type == GUI_NAV_NODE_TEXT_EDIT, def->max_char_count )
{
    const auto* own = item.Find<GuiTextLine>( "text" );
    m_editor.SetText( own ? own->GetText() : def->default_text );
    if ( const Vector<GuiTextLine*> items = GetTextItems(); !items.empty() )
        m_textBaseX = ( own ? own : items.front() )->GetOffset().x;
    if ( !m_states.Has( GUI_BUTTON_STATE_ACTIVE ) && !m_states.Has( GUI_BUTTON_STATE_ACTIVE_SELECTED ) )
        item.LogFault( Message( "ERROR: nobody can type into ", item.GetFullPath().View(),
            ", which has neither 'active' nor 'active_selected'" ) );
    if ( GetTextItems().empty() )
        item.LogFault( Message(
            "ERROR: nobody sees what is typed into ", item.GetFullPath().View(), ", which has no 'text'" ) );
}

Vector<GuiTextLine*> GuiTextEditNode::GetTextItems() const
{
    Vector<GuiTextLine*> items;
    const auto add = [&]( const GuiGroup* group )
    {
        if ( GuiTextLine* text = group ? group->Find<GuiTextLine>( "text" ) : nullptr )
            items.push_back( text );
    };
    for ( const char* state : cGuiItemStateNames )
        add( GetItem().Find<GuiGroup>( state ) );
    add( &GetItem() );
    return items;
}

GuiTextLine* GuiTextEditNode::GetCurrentTextItem() const
{
    const GuiGroup* state = m_states.GetShownItem().AsGroup();
    GuiTextLine* text = state ? state->Find<GuiTextLine>( "text" ) : nullptr;
    return text ? text : GetItem().Find<GuiTextLine>( "text" );
}

void GuiTextEditNode::SetText( UtfStringView text )
{
    m_editor.SetText( text );
    Present();
}

void GuiTextEditNode::Show( GuiNavMachineOwner* owner )
{
    GuiButtonNode::Show( owner );
    Present();
}

Math::Vector2 GuiTextEditNode::GetTextCorner( const GuiTextLine& text )
{
    text.GetScene().LayOut();
    return text.GetParent()
        ->GetViewTransform()
        .Undo( text.GetViewTransform().origin )
        .value_or( Math::Vector2() );
}

void GuiTextEditNode::ScrollTo( float x, const GuiTextLine& text )
{
    const float room = std::max( text.GetParent()->GetSize().x - 2 * m_textBaseX, 0.0f );
    if ( text.GetTextWidth() <= room )
    {
        m_scrollOffset = 0;
        return;
    }
    const float before = std::exchange( m_scrollOffset, std::clamp( m_scrollOffset, -x, room - x ) );
    if ( const float excess = before - m_scrollOffset; excess != 0 && IsLoggingEnabled() )
        LogWithLocation( Message( excess < 0 ? "Move Right by " : "Move Left by ", excess ) );
}

void GuiTextEditNode::Present()
{
    const Vector<GuiTextLine*> items = GetTextItems();
    for ( GuiTextLine* item : items )
    {
        item->SetPlainText( true );
        item->SetPassword( m_field.pswrd_mode );
        item->SetText( GetText() );
    }
    GuiItem* cursor = GetItem().FindChild( "cursor" );
    if ( cursor )
        cursor->SetVisible( m_editing );
    const GuiTextLine* text = GetCurrentTextItem();
    if ( !text )
        return;
    const TextPlace place = text->GetCharLineAndColumn( m_editor.GetCursor() );
    const float x = text->GetCharX( place.line, place.column );
    ScrollTo( x, *text );
    const bool isScrolled = text->GetTextWidth() > text->GetParent()->GetSize().x - 2 * m_textBaseX;
    for ( GuiTextLine* item : items )
    {
        item->SetOffset( { m_textBaseX, item->GetOffset().y } );
        // One that is centred begins elsewhere, but is scrolled like any other.
        const float start = isScrolled ? m_textBaseX + m_scrollOffset - GetTextCorner( *item ).x : 0;
        item->SetOffset( { m_textBaseX + start, item->GetOffset().y } );
    }
    if ( cursor )
        cursor->SetOffset(
            GetTextCorner( *text ) + Math::Vector2( x, text->GetLineHeight() * float( place.line ) ) );
}

void GuiTextEditNode::StartEditing()
{
    m_isWanted = true;
    if ( m_editing || m_isActivating )
        return;
    const GuiScene::UpdateScope scope( GetItem().GetScene() );
    GuiNavigator& navigator = GetItem().GetScene().GetNavigator();
    if ( GuiTextEditNode* other = navigator.GetEditedField() )
        other->StopEditing();
    if ( IsDetached() )
        return;
    SetActive( true );
    if ( !TextInputOwnership::Instance()->Acquire( this ) )
        Assert( "acq" );
    m_editing = true;
    m_controlDown = m_altDown = false;
    m_heldKey = 0;
    m_hasPostponed = false;
    navigator.SetEditedField( this );
    if ( InputContext* input = InputContext::Instance() )
        input->AddInputListener( this );
    for ( InputEvent& event : navigator.TakeTypedAhead() )
        QueueEvent( std::move( event ) );
    m_editor.SetText( GetText() );
    Press( GuiTextEditor::TextEnd );
    if ( GuiNavMachineOwner* owner = GetMachine().GetOwner() )
        owner->OnTextEditActivated( &GetMachine() );
}

bool GuiTextEditNode::StopEditing()
{
    if ( !std::exchange( m_editing, false ) )
        return false;
    const GuiScene::UpdateScope scope( GetItem().GetScene() );
    TextInputOwnership::Instance()->Release( this );
    if ( InputContext* input = InputContext::Instance() )
        input->RemoveInputListener( this );
    GetItem().GetScene().GetNavigator().SetEditedField( nullptr );
    if ( GuiNavMachineOwner* owner = GetMachine().GetOwner() )
        owner->OnTextEditActivated( nullptr );
    Present();
    return SetActive( false );
}

void GuiTextEditNode::OnDetached()
{
    StopEditing();
    GuiButtonNode::OnDetached();
}

void GuiTextEditNode::TakeTyped()
{
    ProcessEvents( 0 );
    m_hasPostponed = !m_postponed.empty();
    for ( InputEvent& event : std::exchange( m_postponed, {} ) )
        if ( m_editing )
            QueueEvent( std::move( event ) );
}

bool GuiTextEditNode::Postpone( InputEvent event )
{
    const auto* const press = std::get_if<KeyDownEvent>( &event );
    if ( m_postponed.empty() && ( m_hasPostponed || !press || press->key != VK_RETURN ||
                                    GetItem().GetScene().GetNavigator().IsAcceptDown() ) )
        return false;
    m_postponed.push_back( std::move( event ) );
    return true;
}

void GuiTextEditNode::Update( float seconds, const GuiFrameContext& )
{
    const std::uint32_t held = m_heldKey;
    TakeTyped();
    if ( m_editing && held != 0 && held == m_heldKey && m_repeat.IsDue( seconds ) )
        OnEditingKey( held );
    TextInputOwnership::Instance()->Update( seconds, this );
    if ( !IsShownInTree() )
        StopEditing();
}

bool GuiTextEditNode::HitTest( Math::Vector2 point, const GuiViewData& view )
{
    return m_states.GetShownItem().ContainsPoint( point, view );
}

bool GuiTextEditNode::IsUnderPointer()
{
    const GuiScene& scene = GetItem().GetScene();
    return GetMachine().GetHoveredNode() == this && HitTest( scene.GetPointer(), scene.GetViewData() );
}

void GuiTextEditNode::ClickAtPointer()
{
    if ( const GuiTextLine* text = GetCurrentTextItem(); text && IsUnderPointer() )
    {
        Math::Vector2 place;
        text->HitTestLocal( text->GetScene().GetPointer(), place, text->GetScene().GetViewData(), true );
        m_editor.Click( place );
        Present();
    }
}

bool GuiTextEditNode::HandleInput( GuiInputCode code, float value )
{
    const GuiScene::UpdateScope scope( GetItem().GetScene() );
    if ( !m_editing )
    {
        m_isWanted = false;
        m_isActivating = true;
        const bool isConsumed = GuiButtonNode::HandleInput( code, value );
        m_isActivating = false;
        if ( isConsumed && ( m_active || m_isWanted ) )
        {
            StartEditing();
            ClickAtPointer();
        }
        return isConsumed;
    }
    if ( code == GUI_MOUSE_BUTTON_LEFT )
    {
        if ( value != 0 )
            ClickAtPointer();
        return true;
    }
    if ( value != 0 && code == GUI_ACCEPT )
    {
        if ( !MayActivate( GetActivatedState() ) || GetActivationCallbacks().Call().value_or( false ) )
            return true;
        GetInputCallbacks().Call( code, value );
    }
    if ( IsLoggingEnabled() )
        LogWithLocation( "return true" );
    return true;
}

void GuiTextEditNode::Press( GuiTextEditor::Key key )
{
    m_editor.Press( key );
    Present();
}

void GuiTextEditNode::Insert( UtfStringView text, bool isTyped )
{
    for ( const char *next = text.data(), *end = next + text.size(); next != end && *next; )
    {
        const char32_t character = Utf8DecodeCodePoint( next, end );
        const bool isControl =
            ( character < ' ' && ( character != '\n' || isTyped ) ) || character == U'\x7F';
        if ( isTyped && character == '\b' )
            m_editor.Press( GuiTextEditor::Backspace );
        else if ( !isControl &&
                  !( m_field.filename_mode && cNotInFileNames.find( character ) != cNotInFileNames.npos ) )
            m_editor.Type( character );
    }
    Present();
}

void GuiTextEditNode::OnText( const UtfString& text, const UtfString& other )
{
    if ( !Postpone( TextEvent{ text, other } ) )
        Insert( text, true );
}

void GuiTextEditNode::NoteModifier( std::uint32_t key, bool isDown )
{
    if ( key == VK_LCONTROL || key == VK_RCONTROL )
        m_controlDown = isDown;
    else if ( key == VK_LMENU || key == VK_RMENU )
        m_altDown = isDown;
}

bool GuiTextEditNode::OnEditingKey( std::uint32_t key )
{
    static constexpr std::pair<std::uint32_t, GuiTextEditor::Key> cKeys[] = {
        { VK_LEFT, GuiTextEditor::Left }, { VK_RIGHT, GuiTextEditor::Right }, { VK_UP, GuiTextEditor::Up },
        { VK_DOWN, GuiTextEditor::Down }, { VK_DELETE, GuiTextEditor::Delete } };
    for ( const auto& [code, editorKey] : cKeys )
        if ( key == code )
        {
            Press( editorKey );
            return true;
        }
    return false;
}

void GuiTextEditNode::OnKeyDown( const ControllerId& controller, std::uint32_t key )
{
    if ( Postpone( KeyDownEvent{ controller, key } ) )
        return;
    NoteModifier( key, true );
    m_heldKey = OnEditingKey( key ) ? key : 0;
    m_repeat = {};
    if ( m_heldKey != 0 )
        return;
    const bool isClick =
        key == MOUSE_LEFT || ( key == PAD_A && !GetItem().GetScene().GetNavigator().KeepsSelection() );
    m_isWanted = false;
    if ( key == VK_RETURN || ( key == PAD_A && !isClick ) )
        HandleInput( GUI_ACCEPT, 1 ); // with all that was typed before it, and before it ends the edit
    if ( !m_editing || m_isWanted )
        return;
    const GuiTextLine* text = GetCurrentTextItem();
    const bool isCommand = m_controlDown && !m_altDown;
    if ( key == VK_RETURN && text && text->IsOfType( "text_box" ) )
        Insert( "\n", false );
    else if ( key == VK_RETURN || key == VK_TAB || key == VK_ESCAPE || key == PAD_B ||
              ( isClick && !IsUnderPointer() ) )
        StopEditing();
    else if ( isCommand && key == 'V' )
        Insert( GetClipboardText().value_or( UtfString() ), false );
    else if ( isCommand && ( key == 'Y' || key == 'Z' ) )
        Press( key == 'Y' ? GuiTextEditor::Redo : GuiTextEditor::Undo );
}

void GuiTextEditNode::OnKeyUp( const ControllerId& controller, std::uint32_t key )
{
    if ( Postpone( KeyUpEvent{ controller, key } ) )
        return;
    NoteModifier( key, false );
    if ( key == m_heldKey )
        m_heldKey = 0;
    if ( key == VK_END )
        Press( m_controlDown ? GuiTextEditor::TextEnd : GuiTextEditor::LineEnd );
    else if ( key == VK_HOME )
        Press( m_controlDown ? GuiTextEditor::TextStart : GuiTextEditor::LineStart );
}

} // namespace Vorl
