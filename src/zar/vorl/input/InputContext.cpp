#include <vorl/input/InputContext.h>

#include <algorithm>
#include <atomic>

#include <platform/win32/Message.h>

#include <vorl/input/Keyboard.h>
#include <vorl/input/Mouse.h>
#include <vorl/input/MouseCursorManager.h>
#include <vorl/input/PadDInput.h>
#include <vorl/input/PadXInput.h>
#include <vorl/report/Report.h>

namespace Vorl
{

static constinit std::atomic<InputContext*> gs_inputContext = nullptr;

static const bool s_filed = FileApplicationModule(
    ApplicationPlace::Input, []() -> UniquePtr<ApplicationModule> { return MakeUnique<InputContext>(); } );

static GamepadPointer& GetPointer()
{
    return MouseCursorManager::Instance()->GetGamepadPointer();
}

InputContext::InputContext()
{
    VORL_ASSERT( gs_inputContext == NULL );
    if ( Pads::DirectInput8Create( Pads::DIRECTINPUT_VERSION, &m_directInput ) < 0 && IsLoggingEnabled() )
    {
        LogWithLocation( "Direct input initialization failed" );
        LogWithLocation( "Direct input failed to initialize" );
    }
    m_keyboard = MakeUnique<Keyboard>( *this );
    m_mouse = MakeUnique<Mouse>( *this );
    RefreshPads();
    GetPointer().Rest();
    AddInputListener( &GetPointer() );
    gs_inputContext = this;
}

InputContext::~InputContext()
{
    gs_inputContext = nullptr;
    RemoveInputListener( &GetPointer() );
}

InputContext* InputContext::Instance()
{
    return gs_inputContext;
}

void InputContext::AddInputListener( InputListener* listener )
{
    const std::lock_guard lock( m_mutex );
    if ( m_inputListeners.Contains( *listener ) )
        VORL_ABORT( "std::find( m_inputListeners.begin(), m_inputListeners.end(), listener ) == "
                    "m_inputListeners.end()" );
    m_inputListeners.Add( *listener );
    listener->Enable();
}

void InputContext::RemoveInputListener( InputListener* listener )
{
    const std::lock_guard lock( m_mutex );
    m_inputListeners.Remove( *listener );
    listener->Reset();
}

Pad* InputContext::GetPad( const ControllerId& id )
{
    for ( const UniquePtr<Pad>& pad : m_pads )
        if ( pad->GetControllerId() == id )
            return pad.get();
    return nullptr;
}

Controller* InputContext::GetController( const ControllerId& id )
{
    if ( id.type == INPUT_DEVICE_KEYBOARD )
        return m_keyboard.get();
    if ( id.type == INPUT_DEVICE_MOUSE )
        return m_mouse.get();
    return GetPad( id );
}

void InputContext::GetControllers( Vector<Controller*>& controllers )
{
    for ( const UniquePtr<Pad>& pad : m_pads )
        controllers.push_back( pad.get() );
    controllers.push_back( m_keyboard.get() );
    controllers.push_back( m_mouse.get() );
}

void InputContext::Dispatch( const InputEvent& event )
{
    const std::lock_guard lock( m_mutex );
    m_inputListeners.Call( &InputListener::QueueEvent, event );
}

void InputContext::DispatchKey( const ControllerId& controller, std::uint32_t key, bool down )
{
    Dispatch( down ? InputEvent( KeyDownEvent{ controller, key } ) : KeyUpEvent{ controller, key } );
}

void InputContext::Update( float seconds )
{
    if ( std::exchange( m_isRefreshNeeded, false ) )
        RefreshPads();
    for ( const UniquePtr<Pad>& pad : m_pads )
        pad->Poll();
    GetPointer().Update( seconds, *m_mouse );
}

bool InputContext::HandleWindowMessage(
    Win32::HWND window, unsigned message, Win32::WPARAM wParam, Win32::LPARAM lParam )
{
    m_window = message == Win32::WM_DESTROY ? nullptr : window;
    m_isRefreshNeeded |= message == Win32::WM_DEVICECHANGE;
    if ( !m_keyboard->HandleWindowMessage( window, message, wParam, lParam ) ||
         !m_mouse->HandleWindowMessage( window, message, wParam, lParam ) )
        return false;
    for ( const UniquePtr<Pad>& pad : m_pads )
        pad->HandleWindowMessage( window, message );
    return true;
}

void InputContext::RefreshPads()
{
    Vector<ControllerId> attached;
    if ( m_directInput )
        PadDInput::Discover( *m_directInput, attached );
    for ( std::uint32_t slot = 0; slot < Pads::XUSER_MAX_COUNT; ++slot )
        if ( Pads::XINPUT_STATE state; Pads::XInputGetState( slot, &state ) == Pads::ERROR_SUCCESS )
            attached.push_back( { INPUT_DEVICE_PAD, slot } );
    std::sort( attached.begin(), attached.end() );

    FlatSet<ControllerId> gone;
    for ( const UniquePtr<Pad>& pad : m_pads )
        if ( !std::binary_search( attached.begin(), attached.end(), pad->GetControllerId() ) )
            gone.insert( pad->GetControllerId() );
    for ( const ControllerId& id : gone )
    {
        UniquePtr<Pad>& pad = *std::find_if( m_pads.begin(), m_pads.end(),
            [&]( const UniquePtr<Pad>& each ) { return each->GetControllerId() == id; } );
        pad->ReleaseAll();
        Dispatch( ControllerConnectionEvent{ id, ControllerConnectionEvent::cDisconnected } );
        std::swap( pad, m_pads.back() );
        m_pads.pop_back();
    }

    for ( const ControllerId& id : attached )
    {
        if ( GetPad( id ) )
            continue;
        if ( PadDInput::Drives( id ) )
            m_pads.push_back( MakeUnique<PadDInput>( *this, id, *m_directInput, m_window ) );
        else
            m_pads.push_back( MakeUnique<PadXInput>( *this, id ) );
        Dispatch( ControllerConnectionEvent{ id, ControllerConnectionEvent::cConnected } );
    }
}

} // namespace Vorl
