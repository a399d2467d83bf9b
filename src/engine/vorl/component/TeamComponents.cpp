#include <vorl/component/TeamComponents.h>

#include <vorl/blueprint/DescribedComponent.h>
#include <vorl/identity/TeamManager.h>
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
    type.Field( "team", &TeamDesc::team );
}

void TeamComponent::Describe( TypeBuilder<TeamComponent>& type )
{
    type.Field( "team", &TeamComponent::team );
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
