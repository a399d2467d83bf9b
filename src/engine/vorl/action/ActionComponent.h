#pragma once

#include <vorl/action/ActionMapperStack.h>

namespace Vorl
{

/// A mapper that an entity reads.
struct ActionMapperInfo
{
    UtfString name;                   ///< on the stack; for a plain ActionMapper also that of its action map
    std::uint32_t mapperTypeHash = 0; ///< its class
    bool owner = true;                ///< the component has put it there, and takes it off when it goes

    static void Describe( TypeBuilder<ActionMapperInfo>& type );
};

/// Lets a player steer an entity. The ActionSystem finds the player's stack and puts the mappers on it:
///
///     if ( const ActionMapper* walking = actions.FindMapper( "walking" ) )
///         speed = walking->GetValue( "forward_backward" );
struct ActionComponent
{
    Vector<ActionMapperInfo> mappers;
    SharedPtr<ActionMapperStack> stack; ///< not stored
    UtfString playerId;

    ActionComponent() = default;

    /// A copy shares the stack, and owns nothing on it.
    ActionComponent( const ActionComponent& other );
    ActionComponent( ActionComponent&& ) = default;
    ActionComponent& operator=( ActionComponent other );
    ~ActionComponent();

    /// Null while it is not on the stack.
    const ActionMapper* FindMapper( StringHash name ) const
    {
        return stack ? stack->FindMapper( name ) : nullptr;
    }

    static void Describe( TypeBuilder<ActionComponent>& type );
};

} // namespace Vorl
