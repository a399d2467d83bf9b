#pragma once

#include <vorl/event/EntityEventBase.h>
#include <vorl/math/Vector3.h>

namespace Vorl
{

/// An entity has come to the end of its path.
struct MoveEndEvent : EntityEventBase
{
    static void ListMembers( auto& add ) { add( "GetEntity", &MoveEndEvent::entity ); }
};

/// A body has come to rest.
struct PhysicsSleepEvent : EntityEventBase
{
    static void ListMembers( auto& add ) { add( "GetEntity", &PhysicsSleepEvent::entity ); }
};

/// A shock wave has reached an entity.
struct ShockWaveEvent : EntityEventBase
{
    Math::Vector3 center;
    float power = 0;
    float radius = 0;

    static void ListMembers( auto& add )
    {
        add( "GetEntity", &ShockWaveEvent::entity );
        add( "GetCenter", &ShockWaveEvent::center );
        add( "GetPower", &ShockWaveEvent::power );
        add( "GetRadius", &ShockWaveEvent::radius );
    }
};

} // namespace Vorl
