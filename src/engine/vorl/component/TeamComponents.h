#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/component/SpatialGrid.h>
#include <vorl/identity/TeamId.h>

namespace Vorl
{

/// A team by its name. One that the TeamManager does not know is logged, and leaves the entity without.
struct TeamDesc
{
    UtfString team;

    static void Describe( TypeBuilder<TeamDesc>& type );
};

/// The side that an entity is on.
struct TeamComponent
{
    TeamId team;

    void Unpack( const TeamDesc& description );
    void Pack( TeamDesc& description ) const;

    static void Describe( TypeBuilder<TeamComponent>& type );
};

/// Marks an enemy.
struct EnemyTeamComponent
{
    SpatialNode node;

    static void Describe( TypeBuilder<EnemyTeamComponent>& type );
};

/// Marks a wreck.
struct WreckTeamComponent
{
    SpatialNode node;

    static void Describe( TypeBuilder<WreckTeamComponent>& type );
};

/// Marks an entity that takes its team from another.
struct TeamInheritanceComponent
{
};

} // namespace Vorl
