#pragma once

#include <vorl/base/IdString.h>
#include <vorl/entity/Entity.h>
#include <vorl/identity/TeamId.h>
#include <vorl/reflection/SelfAwareType.h>

namespace Vorl
{

class World;

/// Says whom a trigger takes no notice of. Several threads ask at once.
class TriggerFilter : public SelfAware<TriggerFilter>
{
public:
    /// True turns the entity away.
    virtual bool FilterOut( const World& world, Entity trigger, Entity ent ) const = 0;

    static void Describe( TypeBuilder<TriggerFilter>& ) {}
};

/// Asks for a name, a group or both; an empty one is not asked for. Entities without an IdComponent pass.
class NameTriggerFilter final : public SelfAware<NameTriggerFilter, TriggerFilter>
{
public:
    IdString name;
    IdString group;

    bool FilterOut( const World& world, Entity trigger, Entity ent ) const override;
    static void Describe( TypeBuilder<NameTriggerFilter>& type );
};

/// Lets those pass whom the trigger's team, or that of its parent, holds in a relation.
class TeamRelationTriggerFilter final : public SelfAware<TeamRelationTriggerFilter, TriggerFilter>
{
public:
    IdString relation_name = "hostility";
    bool check_parent = true;

    bool FilterOut( const World& world, Entity trigger, Entity ent ) const override;
    static void Describe( TypeBuilder<TeamRelationTriggerFilter>& type );
};

/// Lets the members of some teams pass, or everybody if it names none.
class TeamTriggerFilter final : public SelfAware<TeamTriggerFilter, TriggerFilter>
{
public:
    TeamMask team = EMPTY_TEAM;

    bool FilterOut( const World& world, Entity trigger, Entity ent ) const override;
    static void Describe( TypeBuilder<TeamTriggerFilter>& type );
};

/// Lets those pass that are of one of some types, or everybody if it names none.
class TypeTriggerFilter final : public SelfAware<TypeTriggerFilter, TriggerFilter>
{
public:
    std::uint64_t type = 0;

    bool FilterOut( const World& world, Entity trigger, Entity ent ) const override;
    static void Describe( TypeBuilder<TypeTriggerFilter>& type );
};

} // namespace Vorl
