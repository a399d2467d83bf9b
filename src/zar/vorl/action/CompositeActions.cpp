#include <vorl/action/CompositeActions.h>

#include <algorithm>
#include <cmath>

#include <vorl/action/ActionMapper.h>

namespace Vorl
{

namespace
{

bool Write( ActionMapper& mapper, UtfStringView name, float value )
{
    mapper.SetValue( name, value );
    return true;
}

template<class Combine>
float Fold( const ActionMapper& mapper, const Vector<UtfString>& actions, float result, Combine combine )
{
    for ( const UtfString& action : actions )
        result = combine( result, mapper.GetValue( action.View() ) );
    return result;
}

/// Where sticks and triggers rest, which are never quite still.
constexpr float cRest = 0.2f;

/// Whether the action has left its rest in this frame, or gone to the other side.
bool IsPressed( const ActionMapper& mapper, UtfStringView action )
{
    float before = 0;
    mapper.FindValue( action, 1, before );
    const float now = mapper.GetValue( action );
    return std::abs( now ) > cRest && ( std::abs( before ) <= cRest || now * before < 0 );
}

} // namespace

bool CompositeAbsMaxAction::Evaluate( UtfStringView name, ActionMapper& mapper )
{
    return Write( mapper, name, Fold( mapper, actions, 0, &GetStronger ) );
}

bool CompositeAndAction::Evaluate( UtfStringView name, ActionMapper& mapper )
{
    return Write( mapper, name, Fold( mapper, actions, 1, std::multiplies() ) );
}

bool CompositeOrAction::Evaluate( UtfStringView name, ActionMapper& mapper )
{
    return Write( mapper, name, std::clamp( Fold( mapper, actions, 0, std::plus() ), 0.0f, 1.0f ) );
}

bool CompositeSelectAction::Evaluate( UtfStringView name, ActionMapper& mapper )
{
    std::int32_t highestHeld = -1;
    std::size_t heldCount = 0;
    for ( auto index = std::int32_t( actions.size() ); index--; )
    {
        if ( !( mapper.GetValue( actions[index].View() ) > 0 ) )
            continue;
        if ( IsPressed( mapper, actions[index].View() ) )
            return Write( mapper, name, float( activeAction = index ) );
        highestHeld = std::max( highestHeld, index );
        ++heldCount;
    }
    if ( heldCount != actions.size() )
        activeAction = highestHeld;
    return Write( mapper, name, float( activeAction ) );
}

bool CompositeBinaryAction::Evaluate( UtfStringView name, ActionMapper& mapper )
{
    return Write( mapper, name, mapper.GetValue( action.View() ) > threshold );
}

bool CompositeCompareAction::Evaluate( UtfStringView name, ActionMapper& mapper )
{
    const float value = mapper.GetValue( action.View() );
    return Write( mapper, name, value > threshold ? 1 : value == threshold ? 0 : -1 );
}

bool CompositeEqualAction::Evaluate( UtfStringView name, ActionMapper& mapper )
{
    return Write( mapper, name, mapper.GetValue( action.View() ) == compareValue );
}

bool CompositeNegateAction::Evaluate( UtfStringView name, ActionMapper& mapper )
{
    return Write( mapper, name,
        ( mapper.HasNoKeyBinding( action.View() ) ? 0 : 1 ) - mapper.GetValue( action.View() ) );
}

bool CompositeProgresiveAction::Evaluate( UtfStringView name, ActionMapper& mapper )
{
    if ( IsPressed( mapper, action.View() ) )
        timer = 0;
    const bool isHeld = mapper.GetValue( action.View() ) > cRest;
    if ( !isHeld || !( timeLimit > 0 ) )
        return Write( mapper, name, isHeld );
    if ( repeatDelay < 0 || timer <= timeLimit )
        return Write( mapper, name, std::min( timer, timeLimit ) / timeLimit );
    if ( timer > timeLimit + repeatDelay )
        timer = 0;
    // The ramp reaches 1 for one frame, also when that frame comes late.
    const float last = mapper.GetValue( name );
    return Write( mapper, name, last > 0 && last < 1 );
}

bool CompositeTapsAction::Evaluate( UtfStringView name, ActionMapper& mapper )
{
    const float value = mapper.GetValue( action.View() );
    if ( !IsPressed( mapper, action.View() ) )
        return Write( mapper, name, 0 );
    // A press the other way, or a late one, begins a new series.
    if ( std::abs( value - lastPressValue ) > 1 || value * lastPressValue < 0 || timer < 0 )
    {
        timer = timeLimit;
        tapCount = 0;
        lastPressValue = 0;
        return Write( mapper, name, 0 );
    }
    lastPressValue = value;
    return ++tapCount != requiredTapCount || Write( mapper, name, std::abs( value ) );
}

} // namespace Vorl
