#include <vorl/gui/navigation/GuiTypedAhead.h>

#include <algorithm>

#include <vorl/gui/navigation/GuiActionMapper.h>
#include <vorl/input/InputCodes.h>
#include <vorl/input/InputContext.h>
#include <vorl/input/MouseCursorManager.h>

namespace Vorl
{

static bool IsPointerButton( std::uint32_t key )
{
    return ( key >= MOUSE_RIGHT && key < MOUSE_DOUBLE_CLICK ) || key == PAD_A;
}

GuiTypedAhead::GuiTypedAhead( const GuiActionMapper& mapper )
    : m_mapper( mapper )
    , m_pointer( MouseCursorManager::Instance()->GetPointerPosition() )
{
    if ( InputContext* input = InputContext::Instance() )
        input->AddInputListener( this );
}

GuiTypedAhead::~GuiTypedAhead()
{
    if ( InputContext* input = InputContext::Instance() )
        input->RemoveInputListener( this );
}

void GuiTypedAhead::BeginFrame()
{
    // Whoever hammers on a key does not want to watch for long how all that comes true.
    constexpr int cMaxDelay = 3;
    ++m_frame;
    while ( !m_events.empty() && m_frame - m_events.front().frame > cMaxDelay )
        m_events.erase( m_events.begin() );
    ProcessEvents( 0 );
    m_pointer = MouseCursorManager::Instance()->GetPointerPosition();
}

Math::Vector2 GuiTypedAhead::GetPointer() const
{
    const auto next =
        std::ranges::find_if( m_events, []( const Event& event ) { return event.step.has_value(); } );
    return next != m_events.end() ? next->step->pointer : m_pointer;
}

Optional<GuiTypedAhead::Step> GuiTypedAhead::TakeStep()
{
    Optional<Step> step;
    while ( !m_events.empty() && !step )
    {
        step = m_events.front().step;
        m_events.erase( m_events.begin() );
    }
    return step;
}

bool GuiTypedAhead::Awaits( std::uint32_t key ) const
{
    return std::ranges::any_of(
        m_events, [key]( const Event& event ) { return event.step && event.step->key == key; } );
}

Vector<InputEvent> GuiTypedAhead::TakeRest()
{
    Vector<InputEvent> rest;
    for ( Event& event : std::exchange( m_events, {} ) )
        rest.push_back( std::move( event.event ) );
    return rest;
}

bool GuiTypedAhead::IsStep( const ControllerId& controller, std::uint32_t key, bool isDown )
{
    Source* own = nullptr;
    bool isShared = false;
    for ( Source& each : m_sources )
        if ( each.controller == controller && each.key == key )
            own = &each;
        else
            isShared |= each.isDown && GuiActionMapper::AreAlike( each.key, key );
    if ( !own )
        own = &m_sources.emplace_back( Source{ controller, key } );
    if ( std::exchange( own->isDown, isDown ) && isDown )
        return false; // no press, but a repeat
    if ( isDown )
        own->isStep = m_mapper.Hears( key, own->isStep );
    own->isStep &= !isShared;
    return own->isStep;
}

void GuiTypedAhead::OnKeyDown( const ControllerId& controller, std::uint32_t key )
{
    m_events.push_back( { KeyDownEvent{ controller, key }, m_frame } );
    if ( IsStep( controller, key, true ) )
        m_events.back().step = { key, true, m_pointer };
}

void GuiTypedAhead::OnKeyUp( const ControllerId& controller, std::uint32_t key )
{
    m_events.push_back( { KeyUpEvent{ controller, key }, m_frame } );
    if ( IsStep( controller, key, false ) && IsPointerButton( key ) )
        m_events.back().step = { key, false, m_pointer };
}

void GuiTypedAhead::OnText( const UtfString& first, const UtfString& second )
{
    m_events.push_back( { TextEvent{ first, second }, m_frame } );
}

} // namespace Vorl
