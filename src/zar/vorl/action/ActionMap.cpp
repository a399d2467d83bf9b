#include <vorl/action/ActionMap.h>

#include <algorithm>

#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/reflection/TypeRegistry.h>

namespace Vorl
{

/// Null, after a report, when it cannot be copied.
static SharedPtr<CompositeAction> Clone( const CompositeAction& composite )
{
    SharedPtr<CompositeAction> copy;
    copy.Reset( static_cast<CompositeAction*>( CloneSelfAware( &composite ) ) );
    return copy;
}

ActionMap::CompositePair::CompositePair( const CompositePair& other )
    : name( other.name )
    , compositeAction( other.compositeAction ? Clone( *other.compositeAction ) : nullptr )
{
}

void ActionMap::AddKeyAction( UtfStringView name, std::int32_t code, float value )
{
    m_keyActions[code].push_back( { UtfString( name ), value } );
}

void ActionMap::AddKeyAxis( UtfStringView name, std::int32_t negativeCode, std::int32_t positiveCode )
{
    AddKeyAction( name, negativeCode, -1 );
    AddKeyAction( name, positiveCode, 1 );
}

void ActionMap::SetStickAction( UtfStringView name, std::int32_t stick, std::int32_t axis )
{
    m_stickActions[{ stick, axis }] = name;
}

bool ActionMap::AddCompositeAction( UtfStringView name, const CompositeAction& composite )
{
    if ( !GetTypeRegistry().FindType( composite.GetTypeHash() ) )
        return false;
    CompositePair pair;
    pair.name = name;
    pair.compositeAction = Clone( composite );
    if ( !pair.compositeAction )
        return false;
    const auto earlier = std::find_if( m_composites.begin(), m_composites.end(),
        [&]( const CompositePair& each ) { return each.name == pair.name; } );
    if ( earlier != m_composites.end() )
        m_composites.erase( earlier );
    m_composites.push_back( std::move( pair ) );
    return true;
}

bool ActionMap::HasNoKeyBinding( UtfStringView name ) const
{
    for ( const auto& [code, actions] : m_keyActions )
        for ( const KeyActionInfo& action : actions )
            if ( action.actionName.View() == name )
                return false;
    return true;
}

} // namespace Vorl
