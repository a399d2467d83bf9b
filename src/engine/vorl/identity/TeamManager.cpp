#include <vorl/identity/TeamManager.h>

#include <limits>

#include <vorl/base/SingletonFactory.h>
#include <vorl/identity/TableFile.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/TextForms.h>

namespace Vorl
{

static constexpr char cFile[] = "scripts/teams.kvp";
static constexpr UtfStringView cAllText = "all";
static constexpr UtfStringView cNoneText = "unknown";

bool TeamRelation::Contains( TeamId t1, TeamId t2 ) const
{
    VORL_ASSERT( t1.IsValid() && t1.m_idx < m_relationSet.size() );
    return t1.m_idx < m_relationSet.size() && ( m_relationSet[t1.m_idx] & ToTeamMask( t2 ) );
}

/// Adds teams to what each of the holders holds.
template<class MasksByTeam>
static void Hold( MasksByTeam& masks, TeamMask holders, TeamMask held )
{
    for ( std::uint32_t team = 0; team < masks.size(); ++team )
        if ( holders & ToTeamMask( { team } ) )
            masks[team] |= held;
}

/// Where one team is, the others are too.
template<class MasksByTeam>
static void Accompany( MasksByTeam& masks, TeamId team, TeamMask others )
{
    for ( TeamMask& mask : masks )
        if ( mask & ToTeamMask( team ) )
            mask |= others;
}

TeamManager& TeamManager::Instance()
{
    static TeamManager* const instance = []
    {
        TeamManager* const teams = GetSingleton<TeamManager>();
        teams->Read( TableFile( cFile ) );
        return teams;
    }();
    return *instance;
}

void TeamManager::Read( const PTree& file )
{
    ForEachLine( file, "teams", [this]( UtfStringView name, const PTree& ) { AddTeam( name ); } );
    ForEachLine( file, "teams",
        [this]( UtfStringView name, const PTree& line )
        { SetParent( FindTeamId( name ), ReadTeamId( line.GetValue() ) ); } );
    ForEachLine( file, "relations",
        [this]( UtfStringView relation, const PTree& lines )
        {
            if ( GetOrAddRelation( relation ) )
                for ( const auto& [team, others] : lines )
                    AddRelation( relation, ReadTeamId( team ), ParseMask( others.GetValue() ) );
        } );
}

TeamId TeamManager::AddTeam( UtfStringView name, TeamId parent )
{
    TeamId team = FindTeamId( name );
    if ( !team.IsValid() )
    {
        const Optional<int> id = m_names.GetOrAddId( name );
        if ( !id )
        {
            Assert( Message( "ERROR: no room for team '", name, "': there are ", cMaxTeams, " at most" ) );
            return team;
        }
        team.m_idx = *id;
        m_naturalOrder.push_back( team );
        Hold( m_below, ToTeamMask( team ), ToTeamMask( team ) );
    }
    SetParent( team, parent );
    return team;
}

void TeamManager::SetParent( TeamId team, TeamId parent )
{
    if ( !FindTeamName( team ) || !FindTeamName( parent ) )
        return;
    m_parents.resize( cMaxTeams );
    if ( m_parents[team.m_idx] == parent )
        return;
    const TeamMask moved = GetHierarchicalMask( ToTeamMask( team ) );
    if ( m_parents[team.m_idx].IsValid() || ( moved & ToTeamMask( parent ) ) )
        return Assert( Message( "ERROR: team '", *FindTeamName( team ), "' cannot be below '",
            *FindTeamName( parent ), "': it has another parent, or would be below itself" ) );

    m_parents[team.m_idx] = parent;
    m_children[parent].push_back( team );
    Accompany( m_below, parent, moved );
    for ( auto& [id, relation] : m_relations )
    {
        Accompany( relation.m_relationSet, parent, moved );
        if ( parent.m_idx < relation.m_relationSet.size() )
            Hold( relation.m_relationSet, moved, relation.m_relationSet[parent.m_idx] );
    }
}

TeamRelation* TeamManager::GetOrAddRelation( UtfStringView name )
{
    Optional<std::uint8_t> id = FindRelationId( name );
    if ( !id && m_relationCounter > std::numeric_limits<std::uint8_t>::max() )
    {
        Assert( Message( "ERROR: no room for relation '", name, "': there are 256 at most" ) );
        return nullptr;
    }
    if ( !id )
        id = m_relationIds[name] = std::uint8_t( m_relationCounter++ );
    TeamRelation& relation = m_relations[*id];
    relation.m_relationId = *id;
    relation.m_relationName = name;
    return &relation;
}

void TeamManager::AddRelation( UtfStringView name, TeamId first, TeamMask others )
{
    if ( TeamRelation* const relation = GetOrAddRelation( name ) )
        Hold( relation->m_relationSet, GetHierarchicalMask( ToTeamMask( first ) ),
            GetHierarchicalMask( others ) );
}

TeamId TeamManager::FindTeamId( UtfStringView name ) const
{
    const Optional<int> id = m_names.FindId( name );
    return id ? TeamId{ std::uint32_t( *id ) } : TeamId();
}

TeamId TeamManager::ReadTeamId( UtfStringView name ) const
{
    const TeamId team = FindTeamId( name );
    if ( team.IsValid() || name.empty() || name == cNoneText || m_misspelt.FindId( name ) )
        return team;
    m_misspelt.GetOrAddId( name );
    LogWithLocation( Message( "Trying to use team: '", name, "' which is not present in `", cFile, "`" ) );
    return team;
}

TeamMask TeamManager::GetHierarchicalMask( TeamMask teams ) const
{
    TeamMask all = teams;
    for ( std::uint32_t team = 0; team < m_below.size(); ++team )
        if ( teams & ToTeamMask( { team } ) )
            all |= m_below[team];
    return all;
}

TeamMask TeamManager::ParseMask( UtfStringView text ) const
{
    return TeamMask( TextToMask( text, [this]( UtfStringView name )
        { return name == cAllText ? cAllTeams : ToTeamMask( ReadTeamId( name ) ); } ) );
}

UtfString TeamManager::FormatMask( TeamMask mask ) const
{
    if ( mask == cAllTeams )
        return cAllText;
    const UtfString text = m_names.ToText( mask );
    return text.empty() ? UtfString( cNoneText ) : text;
}

Optional<std::uint8_t> TeamManager::FindRelationId( StringHash relation ) const
{
    const auto found = m_relationIds.find( relation );
    return found == m_relationIds.end() ? std::nullopt : Optional<std::uint8_t>( found->second );
}

Optional<std::uint8_t> TeamManager::ReadRelationId( IdString relation ) const
{
    const Optional<std::uint8_t> id = FindRelationId( relation.GetStringHash() );
    if ( id )
        return id; // asked for in every frame
    const UtfString key = Message( "relation ", relation.GetString() ).View(); // a team may have that name
    if ( !m_misspelt.FindId( StringHash( key.View() ) ) )
    {
        m_misspelt.GetOrAddId( key );
        LogWithLocation( Message(
            "Trying to use relation: '", relation.GetString(), "' which is not present in `", cFile, "`" ) );
    }
    return id;
}

bool TeamManager::HasRelation( StringHash relation, TeamId first, TeamId second ) const
{
    const Optional<std::uint8_t> id = FindRelationId( relation );
    return id && HasRelationById( *id, first, second );
}

bool TeamManager::HasRelationById( std::uint8_t relationId, TeamId first, TeamId second ) const
{
    const auto found = m_relations.find( relationId );
    return found != m_relations.end() && found->second.Contains( first, second );
}

} // namespace Vorl
