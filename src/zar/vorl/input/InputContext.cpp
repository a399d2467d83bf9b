#include <vorl/input/InputContext.h>

#include <algorithm>
#include <atomic>

#include <vorl/report/Report.h>

namespace Vorl
{

static constinit std::atomic<InputContext*> gs_inputContext = nullptr;

static const bool s_filed = FileApplicationModule(
    ApplicationPlace::Input, []() -> UniquePtr<ApplicationModule> { return MakeUnique<InputContext>(); } );

InputContext::InputContext()
{
    VORL_ASSERT( gs_inputContext == NULL );
    gs_inputContext = this;
}

InputContext::~InputContext()
{
    gs_inputContext = nullptr;
}

InputContext* InputContext::Instance()
{
    return gs_inputContext;
}

void InputContext::AddInputListener( InputListener* listener )
{
    const std::lock_guard lock( m_mutex );
    if ( std::find( m_inputListeners.begin(), m_inputListeners.end(), listener ) != m_inputListeners.end() )
        VORL_ABORT( "std::find( m_inputListeners.begin(), m_inputListeners.end(), listener ) == "
                    "m_inputListeners.end()" );
    m_inputListeners.push_back( listener );
    listener->Enable();
}

void InputContext::RemoveInputListener( InputListener* listener )
{
    const std::lock_guard lock( m_mutex );
    const auto found = std::find( m_inputListeners.begin(), m_inputListeners.end(), listener );
    if ( found != m_inputListeners.end() )
        m_inputListeners.erase( found );
    listener->Reset();
}

void InputContext::Dispatch( const InputEvent& event )
{
    const std::lock_guard lock( m_mutex );
    for ( InputListener* listener : m_inputListeners )
        listener->QueueEvent( event );
}

} // namespace Vorl
