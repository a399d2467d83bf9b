#include <vorl/component/TeamComponents.h>

#include <vorl/blueprint/DescribedComponent.h>
#include <vorl/identity/TeamManager.h>
#include <vorl/reflection/Explain.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

void TeamComponent::Unpack( const TeamDesc& description )
{
    team = TeamManager::Instance().ReadTeamId( description.team );
}

void TeamComponent::Pack( TeamDesc& description ) const
{
    const UtfString* const name = TeamManager::Instance().FindTeamName( team );
    description.team = name ? *name : UtfString();
}

void TeamDesc::Describe( TypeBuilder<TeamDesc>& type )
{
    type.Field( "team", &TeamDesc::team ).Attribute<DescriptionAttribute>( "a team of `scripts/teams.kvp`" );
}

/// The team's name is stored beside its index, which changes with the table of teams. A known name counts.
static bool SerializeTeam( SerializationArchive& archive, TeamComponent& component )
{
    static const Type& type = *GetTypeRegistry().GetType<TeamComponent>();
    const TeamManager& teams = TeamManager::Instance();
    archive.SerializeFields( type, &component );
    const UtfString* const present = archive.IsLoading() ? nullptr : teams.FindTeamName( component.team );
    UtfString name = present ? *present : UtfString();
    archive.Serialize( "team_name", name );
    if ( const TeamId known = archive.IsLoading() ? teams.ReadTeamId( name ) : TeamId(); known.IsValid() )
        component.team = known;
    return true;
}

void TeamComponent::Describe( TypeBuilder<TeamComponent>& type )
{
    type.Field( "team", &TeamComponent::team );
    type.Serializer<&SerializeTeam>();
}

void EnemyTeamComponent::Describe( TypeBuilder<EnemyTeamComponent>& type )
{
    type.Field( "node", &EnemyTeamComponent::node ).Flags( FF_RUN_TIME );
}

void WreckTeamComponent::Describe( TypeBuilder<WreckTeamComponent>& type )
{
    type.Field( "node", &WreckTeamComponent::node ).Flags( FF_RUN_TIME );
}

static const bool s_filed =
    FileTypes<TeamDesc>() && FileComponents<DescribedComponentManager<TeamComponent, TeamDesc>,
                                 EnemyTeamComponent, WreckTeamComponent, TeamInheritanceComponent>();

} // namespace Vorl
