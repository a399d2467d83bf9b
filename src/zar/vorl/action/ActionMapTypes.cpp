#include <vorl/action/ActionMapperStack.h>
#include <vorl/action/CompositeActions.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/Explain.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

namespace
{

bool SerializeAxisNames( SerializationArchive& archive, Vector<UtfString>& names, const char* key )
{
    archive.Serialize( key, names );
    if ( archive.IsLoading() && names.size() != 2 )
    {
        LogWithLocation(
            Message( "Warning: `", key, "` of an action map names ", names.size(), " axes in place of 2" ) );
        names.resize( 2 );
    }
    return true;
}

bool SerializeComposites(
    SerializationArchive& archive, Vector<ActionMap::CompositePair>& pairs, const char* key )
{
    archive.Serialize( key, pairs );
    for ( auto pair = pairs.begin(); archive.IsLoading() && pair != pairs.end(); )
        if ( pair->compositeAction )
            ++pair;
        else
        {
            Assert( Message( "The composite action `", pair->name.View(), "` is empty and left out" ) );
            pair = pairs.erase( pair );
        }
    return true;
}

/// What all composites begin with.
template<class T>
TypeBuilder<T>& DescribeInputs( TypeBuilder<T>& type, const char* keyOfOne = "action" )
{
    type.template Base<CompositeAction>();
    if constexpr ( std::derived_from<T, CompositeOfMany<T>> )
        type.Field( "actions", &T::actions );
    else
        type.Field( keyOfOne, &T::action );
    return type;
}

} // namespace

void ActionMap::KeyActionInfo::Describe( TypeBuilder<KeyActionInfo>& type )
{
    type.Field( "action_name", &KeyActionInfo::actionName );
    type.Field( "value", &KeyActionInfo::value )
        .Attribute<DescriptionAttribute>( "what the action has while the key is down" );
}

void ActionMap::StickKey::Describe( TypeBuilder<StickKey>& type )
{
    type.Field( "stick_no", &StickKey::stickNo ).Attribute<DescriptionAttribute>( "`0` left, `1` right" );
    type.Field( "axis", &StickKey::axis ).Attribute<DescriptionAttribute>( "`0` across, `1` along" );
}

void ActionMap::CompositePair::Describe( TypeBuilder<CompositePair>& type )
{
    type.Field( "name", &CompositePair::name );
    type.Field( "compositeAction", &CompositePair::compositeAction );
}

void ActionMap::Describe( TypeBuilder<ActionMap>& type )
{
    type.Field( "key_to_action_map", &ActionMap::m_keyActions );
    type.Field( "stick_to_action_map", &ActionMap::m_stickActions );
    type.Field( "trigger_to_action_map", &ActionMap::m_triggerActions )
        .Attribute<DescriptionAttribute>( "`0` left, `1` right" );
    type.Field( "mouse_axis_action_names", &ActionMap::m_mouseAxisActions )
        .Serializer<&SerializeAxisNames>()
        .Attribute<DescriptionAttribute>( "of the mouse's way in a frame, across and along" );
    type.Field( "mouse_absolute_action_names", &ActionMap::m_mouseAbsoluteActions )
        .Serializer<&SerializeAxisNames>()
        .Attribute<DescriptionAttribute>(
            "of its place, across and along: from 0 to 1, from the top left, and 0 until it moves" );
    type.Field( "composite_action_map", &ActionMap::m_composites )
        .Serializer<&SerializeComposites>()
        .Attribute<DescriptionAttribute>( "actions that follow from others" );
    type.Field( "mouse_wheel_action", &ActionMap::m_mouseWheelAction )
        .Attribute<DescriptionAttribute>( "a notch is 1, or -1 towards the player" );
    type.Field( "non_blocking_action_set", &ActionMap::m_nonBlockingActions )
        .Attribute<DescriptionAttribute>( "actions that leave their inputs to other maps too" );
}

void ActionMapper::Describe( TypeBuilder<ActionMapper>& type )
{
    type.Base<ActionMap>().RestIsRunTime();
}

void ActionMapperStack::Describe( TypeBuilder<ActionMapperStack>& type )
{
    type.RestIsRunTime();
}

void CompositeAbsMaxAction::Describe( TypeBuilder<CompositeAbsMaxAction>& type )
{
    Explain( type, "The value of the largest magnitude." );
    DescribeInputs( type );
}

void CompositeAndAction::Describe( TypeBuilder<CompositeAndAction>& type )
{
    Explain( type, "The product: keys that are held together." );
    DescribeInputs( type );
}

void CompositeOrAction::Describe( TypeBuilder<CompositeOrAction>& type )
{
    Explain( type, "The sum, kept between 0 and 1." );
    DescribeInputs( type );
}

void CompositeSelectAction::Describe( TypeBuilder<CompositeSelectAction>& type )
{
    Explain( type, "The place in the list of the action that is held, from 0; -1 for none." );
    DescribeInputs( type )
        .Field( "active_action", &CompositeSelectAction::activeAction )
        .Attribute<StateAttribute>();
}

void CompositeBinaryAction::Describe( TypeBuilder<CompositeBinaryAction>& type )
{
    Explain( type, "1 above the threshold, else 0." );
    DescribeInputs( type ).Field( "threshold", &CompositeBinaryAction::threshold );
}

void CompositeCompareAction::Describe( TypeBuilder<CompositeCompareAction>& type )
{
    Explain( type, "1 above the threshold, 0 at it, -1 below." );
    DescribeInputs( type ).Field( "treshold", &CompositeCompareAction::threshold ); // as files spell it
}

void CompositeEqualAction::Describe( TypeBuilder<CompositeEqualAction>& type )
{
    Explain( type, "1 at exactly one value, else 0." );
    DescribeInputs( type, "action_condition" ).Field( "compare_value", &CompositeEqualAction::compareValue );
}

void CompositeNegateAction::Describe( TypeBuilder<CompositeNegateAction>& type )
{
    Explain( type, "1 less the value of an action that a key drives; the negative of any other." );
    DescribeInputs( type );
}

void CompositeProgresiveAction::Describe( TypeBuilder<CompositeProgresiveAction>& type )
{
    Explain( type, "Rises from 0 to 1 within the time limit while its action is held." );
    DescribeInputs( type ).RestIsRunTime();
    type.Field( "time_limit", &CompositeProgresiveAction::timeLimit );
    type.Field( "timer", &CompositeProgresiveAction::timer ).Attribute<StateAttribute>();
}

void CompositeTapsAction::Describe( TypeBuilder<CompositeTapsAction>& type )
{
    Explain( type, "1 for a frame when a first press is followed by so many more within the time limit." );
    DescribeInputs( type ).RestIsRunTime();
    type.Field( "time_limit", &CompositeTapsAction::timeLimit );
    type.Field( "timer", &CompositeTapsAction::timer ).Attribute<StateAttribute>();
    type.Field( "required_tap_count", &CompositeTapsAction::requiredTapCount );
    type.Field( "tap_count", &CompositeTapsAction::tapCount ).Attribute<StateAttribute>();
}

static const bool s_filed =
    FileTypes<ActionMap, ActionMap::KeyActionInfo, ActionMap::StickKey, ActionMap::CompositePair,
        ActionMapper, ActionMapperStack, CompositeAction, CompositeAbsMaxAction, CompositeAndAction,
        CompositeOrAction, CompositeSelectAction, CompositeBinaryAction, CompositeCompareAction,
        CompositeEqualAction, CompositeNegateAction, CompositeProgresiveAction, CompositeTapsAction>();

} // namespace Vorl
