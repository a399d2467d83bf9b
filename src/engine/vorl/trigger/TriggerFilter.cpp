#include <vorl/trigger/TriggerFilter.h>

#include <vorl/component/IdComponent.h>
#include <vorl/component/TeamComponents.h>
#include <vorl/component/TypeComponent.h>
#include <vorl/identity/TeamManager.h>
#include <vorl/identity/TypeIds.h>
#include <vorl/reflection/Explain.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/world/World.h>

namespace Vorl
{

bool NameTriggerFilter::FilterOut( const World& world, Entity, Entity ent ) const
{
    const IdComponent* const id = world.GetComponent<IdComponent>( ent );
    const auto differs = []( IdString wanted, StringHash present )
    { return !wanted.IsEmpty() && wanted.GetStringHash() != present; };
    return id && ( differs( name, id->GetNameHash() ) || differs( group, id->GetGroupHash() ) );
}

/// Invalid for an entity that has none.
static TeamId GetTeam( const World& world, Entity ent )
{
    const auto [component] = world.GetComponents<TeamComponent>( ent );
    return component ? component->team : TeamId();
}

bool TeamRelationTriggerFilter::FilterOut( const World& world, Entity trigger, Entity ent ) const
{
    // A misspelt team has been logged when it was read; it is not worth a report in every frame.
    const TeamId own = GetTeam( world, check_parent ? world.GetParentEntity( trigger ) : trigger );
    const TeamManager& teams = *GetTeamManager( world );
    const Optional<std::uint8_t> relation = teams.ReadRelationId( relation_name );
    return !ToTeamMask( own ) || !relation || !teams.HasRelationById( *relation, own, GetTeam( world, ent ) );
}

bool TeamTriggerFilter::FilterOut( const World& world, Entity, Entity ent ) const
{
    return team && !( team & ToTeamMask( GetTeam( world, ent ) ) );
}

bool TypeTriggerFilter::FilterOut( const World& world, Entity, Entity ent ) const
{
    const TypeComponent* const component = world.GetComponent<TypeComponent>( ent );
    return type && !( component && ( component->type & type ) );
}

void NameTriggerFilter::Describe( TypeBuilder<NameTriggerFilter>& type )
{
    Explain( type, "Lets pass whose IdComponent has this name and group. Left out, they do not matter." );
    type.Base<TriggerFilter>();
    type.Field( "name", &NameTriggerFilter::name );
    type.Field( "group", &NameTriggerFilter::group );
}

/// A misspelt one is told here, where the file is known.
static bool SerializeRelation( SerializationArchive& archive, IdString& relation, const char* name )
{
    if ( archive.Serialize( name, relation ) && archive.IsLoading() )
        TeamManager::Instance().ReadRelationId( relation );
    return true;
}

void TeamRelationTriggerFilter::Describe( TypeBuilder<TeamRelationTriggerFilter>& type )
{
    Explain( type, "Lets pass to whom its team stands in a relation of `scripts/teams.kvp`." );
    type.Base<TriggerFilter>();
    type.Field( "relation_name", &TeamRelationTriggerFilter::relation_name )
        .Serializer<&SerializeRelation>()
        .Attribute<DescriptionAttribute>( "a relation of `scripts/teams.kvp`" );
    type.Field( "check_parent", &TeamRelationTriggerFilter::check_parent )
        .Attribute<DescriptionAttribute>( "1 asks for the team of its parent, 0 for its own" );
}

void TeamTriggerFilter::Describe( TypeBuilder<TeamTriggerFilter>& type )
{
    Explain( type, "Lets the members of some teams pass." );
    type.Base<TriggerFilter>();
    type.Field( "team", &TeamTriggerFilter::team )
        .Serializer<&SerializeTeamMask>()
        .Attribute<DescriptionAttribute>( "as in `home|rival`" );
}

void TypeTriggerFilter::Describe( TypeBuilder<TypeTriggerFilter>& type )
{
    Explain( type, "Lets those of some types pass, by their TypeComponent." );
    type.Base<TriggerFilter>();
    type.Field( "type", &TypeTriggerFilter::type )
        .Serializer<&SerializeTypeMask>()
        .Attribute<DescriptionAttribute>( "as in `unit|building`" );
}

static const bool s_filed = FileTypes<TriggerFilter, NameTriggerFilter, TeamRelationTriggerFilter,
    TeamTriggerFilter, TypeTriggerFilter>();

} // namespace Vorl
