#pragma once

#include <vorl/base/Map.h>
#include <vorl/physics/PhysicsShape.h>
#include <vorl/trigger/TriggerFilter.h>

namespace Vorl
{

/// Whom the events of a trigger go to.
enum class TriggerOwner : std::int32_t
{
    Self,
    Parent ///< or the trigger itself while it has none
};

/// A volume that notices the bodies inside. TriggerSystem keeps their list and tells who comes and goes.
///
///     TriggerComponent gate;
///     gate.shapes = { box };
///     gate.collision = GetPhysicsGroupBit( units );
///     gate.filters.push_back( MakeUnique<TeamRelationTriggerFilter>() );
///
/// A copy shares the shapes and has filters of its own.
struct TriggerComponent
{
    static constexpr bool cCopiesByHand = true;

    Vector<UniquePtr<TriggerFilter>> filters; ///< inside is whom none of them turns away
    FlatSet<Entity> ents;                     ///< those inside
    PhysicsShapes shapes;
    IdString tag;                ///< goes with the events
    std::uint32_t collision = 0; ///< the physics groups that it sees
    TriggerOwner owner = TriggerOwner::Self;
    bool enabled = true;

    TriggerComponent() = default;
    TriggerComponent( const TriggerComponent& other );
    TriggerComponent( TriggerComponent&& ) = default;

    TriggerComponent& operator=( const TriggerComponent& other ) { return *this = TriggerComponent( other ); }

    TriggerComponent& operator=( TriggerComponent&& ) = default;

    static void Describe( TypeBuilder<TriggerComponent>& type );
};

} // namespace Vorl
