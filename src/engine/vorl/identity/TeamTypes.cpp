#include <vorl/identity/TeamManager.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/TextForms.h>

namespace Vorl
{

void TeamId::Describe( TypeBuilder<TeamId>& type )
{
    type.Field( "idx", &TeamId::m_idx );
}

static void Describe( TypeBuilder<TeamMask>& type )
{
    type.ValuesUpTo<EMPTY_TEAM>();
}

bool SerializeTeamMask( SerializationArchive& archive, TeamMask& mask, const char* name )
{
    const TeamManager& teams = TeamManager::Instance();
    return SerializeText(
        archive, name, [&] { return teams.FormatMask( mask ); },
        [&]( UtfStringView text ) { mask = teams.ParseMask( text ); } );
}

void TeamRelation::Describe( TypeBuilder<TeamRelation>& type )
{
    type.Field( "relation_id", &TeamRelation::m_relationId );
    type.Field( "relation_set", &TeamRelation::m_relationSet );
    type.Field( "relation_name", &TeamRelation::m_relationName );
}

/// Files hold the table of names as two maps, one for each direction.
bool TeamManager::Serialize( SerializationArchive& archive, TeamManager& teams )
{
    UnorderedMap<StringHash, TeamId> ids;
    UnorderedMap<TeamId, UtfString> names;
    for ( TeamId team{ 0 }; team.m_idx < cMaxTeams && !archive.IsLoading(); ++team.m_idx )
        if ( const UtfString* name = teams.FindTeamName( team ) )
        {
            ids[UtfStringView( *name )] = team;
            names[team] = *name;
        }

    archive.Serialize( "hierarchical_team_mask_vec", teams.m_below );
    archive.Serialize( "natural_order", teams.m_naturalOrder );
    archive.Serialize( "parent_to_children", teams.m_children );
    archive.Serialize( "parent_team_id_vec", teams.m_parents );
    archive.Serialize( "hash_to_team_id_map", ids );
    if ( archive.Serialize( "team_id_to_name_map", names ) && archive.IsLoading() )
    {
        teams.m_names = NameIdTable( 0, cMaxTeams );
        for ( const auto& [team, name] : names )
            if ( !teams.m_names.Add( int( team.m_idx ), name ) )
                Assert( Message( "ERROR: team '", name, "' cannot have the index ", team.m_idx ) );
    }
    archive.Serialize( "relation_hash_to_map", teams.m_relationIds );
    archive.Serialize( "relation_map", teams.m_relations );
    archive.Serialize( "relation_counter", teams.m_relationCounter );
    return true;
}

void TeamManager::Describe( TypeBuilder<TeamManager>& type )
{
    type.Serializer<&TeamManager::Serialize>();
}

static const bool s_filed = FileTypes<TeamId, TeamMask, TeamRelation, TeamManager>();

} // namespace Vorl
