#pragma once

#include <vorl/event/EntityEventBase.h>

namespace Vorl
{

/// Lets an entity appear over some seconds.
struct FadeEntityInRequest : EntityEventBase
{
    float duration = 0;

    static void ListMembers( auto& add )
    {
        add( "GetEntity", &FadeEntityInRequest::entity );
        add( "GetDuration", &FadeEntityInRequest::duration );
    }
};

/// Lets an entity vanish from sight over some seconds. It stays in the world.
struct FadeEntityOutRequest : EntityEventBase
{
    float duration = 0;

    static void ListMembers( auto& add )
    {
        add( "GetEntity", &FadeEntityOutRequest::entity );
        add( "GetDuration", &FadeEntityOutRequest::duration );
    }
};

/// After the delay the entity fades out with all that hangs under it, and then it is removed. That takes the place
/// of its lifetime, unless that ends no later.
struct DissolveEntityRequest : EntityEventBase
{
    float duration = 0;
    float delay = 0;

    static void ListMembers( auto& add )
    {
        add( "GetEntity", &DissolveEntityRequest::entity );
        add( "GetDuration", &DissolveEntityRequest::duration );
        add( "GetDelay", &DissolveEntityRequest::delay );
    }
};

} // namespace Vorl
