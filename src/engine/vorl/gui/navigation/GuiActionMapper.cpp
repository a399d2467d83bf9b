#include <vorl/gui/navigation/GuiActionMapper.h>

#include <platform/win32/Keyboard.h>

#include <vorl/gui/GuiScene.h>
#include <vorl/gui/navigation/GuiTypedAhead.h>
#include <vorl/input/InputCodes.h>
#include <vorl/input/MouseCursorManager.h>

namespace Vorl
{

namespace
{

struct Binding
{
    GuiInputCode code;
    const char* action;
    std::uint32_t button;
    std::uint32_t key = 0;
};

/// In the order in which a machine gets them.
constexpr Binding cBindings[] = { { GUI_RIGHT, "GUI_RIGHT", PAD_DPAD_RIGHT, Win32::VK_RIGHT },
    { GUI_DOWN, "GUI_DOWN", PAD_DPAD_DOWN, Win32::VK_DOWN },
    { GUI_LEFT, "GUI_LEFT", PAD_DPAD_LEFT, Win32::VK_LEFT }, { GUI_UP, "GUI_UP", PAD_DPAD_UP, Win32::VK_UP },
    { GUI_ACCEPT, "GUI_ACCEPT", PAD_A, Win32::VK_RETURN },
    { GUI_CANCEL, "GUI_CANCEL", PAD_B, Win32::VK_ESCAPE },
    { GUI_LB, "GUI_LB", PAD_LEFT_SHOULDER, Win32::VK_PRIOR },
    { GUI_RB, "GUI_RB", PAD_RIGHT_SHOULDER, Win32::VK_NEXT },
    { GUI_LEFT_TRIGGER, "GUI_LT", PAD_LEFT_TRIGGER }, { GUI_RIGHT_TRIGGER, "GUI_RT", PAD_RIGHT_TRIGGER },
    { GUI_ALTER_1, "GUI_ALTER_1", PAD_X }, { GUI_ALTER_2, "GUI_ALTER_2", PAD_Y },
    { GUI_MOUSE_BUTTON_LEFT, "GUI_MOUSE_BUTTON_LEFT", MOUSE_LEFT },
    { GUI_MOUSE_BUTTON_LEFT_DOUBLE, "GUI_MOUSE_BUTTON_LEFT_DOUBLE", MOUSE_DOUBLE_CLICK },
    { GUI_MOUSE_BUTTON_MIDDLE, "GUI_MOUSE_BUTTON_MIDDLE", MOUSE_MIDDLE },
    { GUI_MOUSE_BUTTON_RIGHT, "GUI_MOUSE_BUTTON_RIGHT", MOUSE_RIGHT } };

const Binding* FindBinding( std::uint32_t key )
{
    const auto found = std::ranges::find_if(
        cBindings, [key]( const Binding& each ) { return each.button == key || each.key == key; } );
    return found != std::end( cBindings ) ? found : nullptr;
}

bool IsAwaited( const Binding& binding, const GuiTypedAhead& typedAhead )
{
    return typedAhead.Awaits( binding.button ) || typedAhead.Awaits( binding.key );
}

} // namespace

GuiActionMapper::GuiActionMapper()
    : m_pointer( MouseCursorManager::Instance()->GetPointerPosition() )
{
    for ( const Binding& binding : cBindings )
        for ( const std::uint32_t input : { binding.button, binding.key } )
            if ( input != 0 )
                AddKeyAction( binding.action, std::int32_t( input ) );
    SetMouseWheelAction( "GUI_SCROLL" );
    // Nobody reads these: the game shall not get the stick that moves the pointer, nor how far a trigger is pulled.
    SetStickAction( "GUI_POINTER_X", PAD_LEFT, 0 );
    SetStickAction( "GUI_POINTER_Y", PAD_LEFT, 1 );
    m_triggerActions[PAD_LEFT] = "GUI_LT_PULL";
    m_triggerActions[PAD_RIGHT] = "GUI_RT_PULL";
}

void GuiActionMapper::Restart()
{
    std::ranges::fill( m_isDown, false );
    m_keepsSelection = true;
    m_isPointerDue = false;
}

bool GuiActionMapper::OnKey( std::int32_t code, bool pressed )
{
    return ActionMapper::OnKey( code, pressed ) || ( m_takesKeyboard && code < std::int32_t( PAD_DPAD_UP ) );
}

bool GuiActionMapper::Hears( std::uint32_t key, bool isAgain ) const
{
    const Binding* const binding = FindBinding( key );
    float before = 0; // what is let go and pressed again within a frame arrives with the next
    return binding && binding->code != GUI_MOUSE_BUTTON_LEFT_DOUBLE &&
           ( IsActionActive( binding->action ) ||
               ( isAgain && FindValue( binding->action, 1, before ) && before != 0 ) );
}

bool GuiActionMapper::AreAlike( std::uint32_t key, std::uint32_t other )
{
    const Binding* const binding = FindBinding( key );
    return binding && binding == FindBinding( other );
}

bool GuiActionMapper::FollowPointer( Math::Vector2 pointer )
{
    const Math::Vector2 former = std::exchange( m_pointer, pointer );
    // It is 0 until the window hears of the mouse, which need not have moved for that.
    m_isPointerDue |= former != pointer && former != Math::Vector2();
    return former != pointer;
}

void GuiActionMapper::FeedPointer( GuiNavMachine& machine, const GuiViewData& view )
{
    machine.SetKeepSelection( m_keepsSelection = false );
    machine.HandlePointerMove( GetPointer(), view );
}

bool GuiActionMapper::IsPadClick( GuiNavMachine& machine, const GuiViewData& view )
{
    FeedPointer( machine, view );
    return m_takesKeyboard || machine.GetHoveredNode();
}

void GuiActionMapper::FeedCode(
    GuiNavMachine& machine, const GuiViewData& view, GuiInputCode code, float value, bool isPadA )
{
    if ( code == GUI_ACCEPT && value != 0 )
    {
        const bool hasPointer = !m_keepsSelection && isPadA;
        m_isPadClick = hasPointer && IsPadClick( machine, view );
        // Beside everything, it shows what it would press first.
        if ( hasPointer && !m_isPadClick )
            return machine.SetKeepSelection( m_keepsSelection = true );
    }
    if ( code == GUI_ACCEPT && m_isPadClick )
        code = GUI_MOUSE_BUTTON_LEFT;
    if ( value != 0 && code < GUI_MOUSE_BUTTON_LEFT )
        machine.SetKeepSelection( m_keepsSelection = true );
    else if ( value != 0 && code == GUI_MOUSE_BUTTON_LEFT )
        FeedPointer( machine, view ); // keys may have selected another, or the screen is new

    // A field that is edited hears that key among what is typed.
    if ( code != GUI_ACCEPT || !m_takesKeyboard )
        machine.HandleInput( code, value );
}

void GuiActionMapper::MovePointer( GuiNavMachine& machine, GuiScene& scene, Math::Vector2 pointer )
{
    if ( FollowPointer( pointer ) )
        scene.LayOut(); // the step before may have moved something
    if ( std::exchange( m_isPointerDue, false ) )
        FeedPointer( machine, scene.GetViewData() );
}

std::bitset<GUI_MOUSE_BUTTON_RIGHT + 1> GuiActionMapper::FeedSteps(
    GuiNavMachine& machine, GuiScene& scene, GuiTypedAhead& typedAhead )
{
    std::bitset<GUI_MOUSE_BUTTON_RIGHT + 1> fed;
    for ( ;; )
    {
        MovePointer( machine, scene, typedAhead.GetPointer() );
        const Optional<GuiTypedAhead::Step> step = typedAhead.TakeStep();
        if ( !step )
            return fed;
        const Binding& binding = *FindBinding( step->key ); // only bound keys make steps
        const GuiInputCode code = binding.code;
        fed.set( code );
        if ( std::exchange( m_isDown[code], step->isDown ) )
            FeedCode( machine, scene.GetViewData(), code, 0 );
        if ( !step->isDown )
            continue;
        FeedCode( machine, scene.GetViewData(), code, 1, step->key == PAD_A );
        if ( code <= GUI_UP )
            m_repeats[code] = {};
        else if ( m_takesKeyboard && step->key != binding.key )
        {
            typedAhead.TakeRest(); // the field has heard that too
            return fed;
        }
        else if ( !m_takesKeyboard )
            return fed; // the program may answer with another screen, which the next step is meant for
    }
}

void GuiActionMapper::FeedRepeats(
    GuiNavMachine& machine, GuiScene& scene, float seconds, const GuiTypedAhead& typedAhead )
{
    for ( const Binding& binding : cBindings )
        if ( binding.code <= GUI_UP && m_isDown[binding.code] && IsActionActive( binding.action ) &&
             !HasActionChanged( binding.action ) && !IsAwaited( binding, typedAhead ) &&
             m_repeats[binding.code].IsDue( seconds ) )
            FeedCode( machine, scene.GetViewData(), binding.code, GetValue( binding.action ) );
}

void GuiActionMapper::FeedGuiNavInput(
    GuiNavMachine& machine, GuiScene& scene, float seconds, GuiTypedAhead& typedAhead )
{
    MovePointer( machine, scene, typedAhead.GetPointer() );
    FeedRepeats( machine, scene, seconds, typedAhead );
    const auto fed = FeedSteps( machine, scene, typedAhead );
    for ( const Binding& binding : cBindings )
    {
        if ( fed[binding.code] || IsAwaited( binding, typedAhead ) )
            continue;
        const float value = GetValue( binding.action );
        if ( std::exchange( m_isDown[binding.code], value != 0 ) == ( value != 0 ) )
            continue;
        if ( binding.code <= GUI_UP )
            m_repeats[binding.code] = {};
        if ( value == 0 || HasActionChanged( binding.action ) ) // it may be held since the menu before
            FeedCode( machine, scene.GetViewData(), binding.code, value,
                Holds( { InputSource::Kind::Key, PAD_A } ) );
    }
    if ( IsActionActive( "GUI_SCROLL" ) )
        machine.HandleScroll( GetValue( "GUI_SCROLL" ) > 0 ? 1 : -1, scene.GetViewData() );
}

} // namespace Vorl
