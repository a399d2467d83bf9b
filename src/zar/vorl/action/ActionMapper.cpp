#include <vorl/action/ActionMapper.h>

#include <algorithm>

namespace Vorl
{

using Kind = InputSource::Kind;

float ActionMapper::GetValue( StringHash action ) const
{
    float value = 0;
    FindValue( action, 0, value );
    return value;
}

bool ActionMapper::FindValue( StringHash action, int frame, float& value ) const
{
    const auto found = m_actions.find( action );
    if ( found == m_actions.end() || !found->second.values[frame != 0] )
        return false;
    value = *found->second.values[frame != 0];
    return true;
}

bool ActionMapper::HasActionChanged( StringHash action ) const
{
    float now = 0, before = 0;
    return FindValue( action, 0, now ) != FindValue( action, 1, before ) || std::islessgreater( now, before );
}

void ActionMapper::SetEnabled( bool enabled )
{
    if ( !enabled )
        ReleaseAll();
    m_isEnabled = enabled;
}

ActionMapper::Action& ActionMapper::GetAction( UtfStringView name )
{
    const auto [place, isNew] = m_actions.try_emplace( StringHash( name ) );
    if ( isNew )
        place->second.name = name;
    return place->second;
}

void ActionMapper::SetValue( UtfStringView action, float value )
{
    GetAction( action ).values[0] = value;
}

void ActionMapper::SetSourceValue( UtfStringView action, float value, InputSource source )
{
    Vector<SourceValue>& sources = GetAction( action ).sources;
    const auto known = std::ranges::find( sources, source, &SourceValue::source );
    if ( known != sources.end() && known->value == value && source.kind != Kind::Key )
        return; // a stick that is offered again is no newer for that
    if ( known != sources.end() )
        sources.erase( known );
    sources.push_back( { value, source } );
}

float ActionMapper::Action::GetStrongestSource() const
{
    float strongest = 0;
    for ( const SourceValue& each : sources )
        strongest = GetStronger( each.value, strongest );
    return strongest;
}

bool ActionMapper::Drive( const UtfString& action, float value, InputSource source )
{
    if ( !m_isEnabled || action.empty() )
        return false;
    SetSourceValue( action, value, source );
    if ( !source.IsHeld() )
        SetValue( action, value );
    return IsBlocking( action.View() );
}

bool ActionMapper::OnKey( std::int32_t code, bool pressed )
{
    const auto bound = m_keyActions.find( code );
    if ( !m_isEnabled || bound == m_keyActions.end() )
        return false;
    bool isConsumed = true;
    for ( const KeyActionInfo& action : bound->second )
        isConsumed &= Drive( action.actionName, pressed ? action.value : 0, { Kind::Key, code } );
    return isConsumed;
}

bool ActionMapper::OnStickAxis( std::int32_t stick, std::int32_t axis, float value )
{
    const auto bound = m_stickActions.find( StickKey{ stick, axis } );
    return bound != m_stickActions.end() && Drive( bound->second, value, { Kind::StickAxis, stick, axis } );
}

bool ActionMapper::OnTrigger( std::int32_t trigger, float value )
{
    const auto bound = m_triggerActions.find( trigger );
    return bound != m_triggerActions.end() && Drive( bound->second, value, { Kind::Trigger, trigger } );
}

bool ActionMapper::OnMouseAxis( std::int32_t axis, float value )
{
    return Drive( m_mouseAxisActions[axis], value, { Kind::MouseAxis, 0, axis } );
}

bool ActionMapper::OnMouseAbsolute( std::int32_t axis, float value )
{
    return Drive( m_mouseAbsoluteActions[axis], value, { Kind::MouseAbsolute, 0, axis } );
}

bool ActionMapper::OnMouseWheel( float value )
{
    return Drive( m_mouseWheelAction, value, { Kind::MouseWheel } );
}

bool ActionMapper::Tell( InputSource input, float value )
{
    switch ( input.kind )
    {
    case Kind::Key:
        return OnKey( input.number, value != 0 );
    case Kind::StickAxis:
        return OnStickAxis( input.number, input.axis, value );
    case Kind::Trigger:
        return OnTrigger( input.number, value );
    case Kind::MouseAxis:
        return OnMouseAxis( input.axis, value );
    case Kind::MouseAbsolute:
        return OnMouseAbsolute( input.axis, value );
    case Kind::MouseWheel:
        return OnMouseWheel( value );
    }
    return false;
}

bool ActionMapper::Offer( InputSource input, float value )
{
    if ( !m_isEnabled )
        return false;
    if ( input.IsHeld() && std::ranges::find( m_held, input ) == m_held.end() )
        m_held.push_back( input );
    return Tell( input, value );
}

void ActionMapper::Release( InputSource input )
{
    const auto held = std::ranges::find( m_held, input );
    if ( held == m_held.end() )
        return;
    m_held.erase( held );
    Tell( input, 0 );
    // It may have been bound to another action when it was pressed.
    for ( auto& [hash, action] : m_actions )
        for ( SourceValue& each : action.sources )
            if ( each.source == input )
                each.value = 0;
}

void ActionMapper::ResumeKey( InputSource key, const ValueHook& hook )
{
    if ( !m_isEnabled )
        return;
    m_held.push_back( key );
    ActionMapper::OnKey( key.number, true ); // what others make of a press is not wanted
    // Composites see their actions when these have become old.
    for ( auto& [hash, action] : m_actions )
        if ( !action.sources.empty() )
            action.values[0] = GetStronger( action.GetStrongestSource(), action.composite.value_or( 0 ) );
    BeginFrame();
    ComputeValues( 0, hook );
}

void ActionMapper::ReleaseAll()
{
    while ( !m_held.empty() )
        Release( m_held.back() );
}

void ActionMapper::BeginFrame()
{
    for ( auto& [hash, action] : m_actions )
    {
        action.values[1] = action.values[0];
        for ( SourceValue& each : action.sources )
            if ( each.source.IsRelative() )
                each.value = 0;
    }
}

void ActionMapper::ComputeValues( float seconds, const ValueHook& hook )
{
    const auto settle = [&]( Action& action )
    {
        const auto read = [&]
        { return GetStronger( action.GetStrongestSource(), action.composite.value_or( 0 ) ); };
        float value = read();
        if ( hook && !hook( this, action.name, value ) )
            value = read(); // the hook may have had all released
        action.values[0] = value;
    };
    const auto hasComposite = [this]( const Action& action )
    {
        return std::ranges::any_of( m_composites,
            [&]( const CompositePair& pair ) { return pair.compositeAction && pair.name == action.name; } );
    };
    for ( auto& [hash, action] : m_actions )
        if ( ( action.composite || !action.sources.empty() ) && !hasComposite( action ) )
        {
            action.composite.reset();
            settle( action );
        }
    for ( const std::size_t index : m_order.Get( m_composites ) )
    {
        const auto& [name, composite] = m_composites[index];
        Action& action = GetAction( name );
        action.values[0] = action.composite;
        composite->Update( seconds );
        composite->Evaluate( name, *this );
        action.composite = action.values[0];
        settle( action );
    }
}

} // namespace Vorl
