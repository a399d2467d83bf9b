#pragma once

#include <vorl/base/IdString.h>
#include <vorl/event/EntityEventBase.h>
#include <vorl/math/Transform.h>

namespace Vorl
{

/// Starts a group of the entity's effects, which then go with it.
struct AttachEffectGroupRequest : EntityEventBase
{
    StringHash group;
    float delay = 0;

    static void ListMembers( auto& add )
    {
        add( "GetEntity", &AttachEffectGroupRequest::entity );
        add( "GetGroup", &AttachEffectGroupRequest::group );
        add( "GetDelay", &AttachEffectGroupRequest::delay );
    }
};

/// Starts a group of the entity's effects where it is.
struct SpawnEffectGroupRequest : EntityEventBase
{
    StringHash group;
    float delay = 0;

    static void ListMembers( auto& add )
    {
        add( "GetEntity", &SpawnEffectGroupRequest::entity );
        add( "GetGroup", &SpawnEffectGroupRequest::group );
        add( "GetDelay", &SpawnEffectGroupRequest::delay );
    }
};

/// Starts a group of the entity's effects at another place.
struct SpawnEffectGroupWithTransformRequest : EntityEventBase
{
    StringHash group;
    Math::Transform transform;

    static void ListMembers( auto& add )
    {
        add( "GetEntity", &SpawnEffectGroupWithTransformRequest::entity );
        add( "GetGroup", &SpawnEffectGroupWithTransformRequest::group );
        add( "GetTransform", &SpawnEffectGroupWithTransformRequest::transform );
    }
};

/// Ends one effect of the entity.
struct RemoveEffectRequest : EntityEventBase
{
    IdString blueprint;
    StringHash attachment;

    static void ListMembers( auto& add )
    {
        add( "GetEntity", &RemoveEffectRequest::entity );
        add( "GetBlueprint", &RemoveEffectRequest::blueprint );
        add( "GetAttachment", &RemoveEffectRequest::attachment );
    }
};

/// Ends a group of them.
struct RemoveEffectsByGroupRequest : EntityEventBase
{
    StringHash group;
    float delay = 0;

    static void ListMembers( auto& add )
    {
        add( "GetEntity", &RemoveEffectsByGroupRequest::entity );
        add( "GetGroup", &RemoveEffectsByGroupRequest::group );
        add( "GetDelay", &RemoveEffectsByGroupRequest::delay );
    }
};

} // namespace Vorl
