#pragma once

#include <vorl/base/IdString.h>
#include <vorl/base/SmallVector.h>
#include <vorl/base/UnorderedMap.h>
#include <vorl/identity/NameIdTable.h>
#include <vorl/identity/TeamId.h>

namespace Vorl
{

class PTree;
class World;

/// How teams regard each other in one respect. It has a direction: the hunter's foe need not hunt him.
class TeamRelation
{
public:
    /// Whether the first team holds the second so. A first one that is none is reported.
    bool Contains( TeamId t1, TeamId t2 ) const;

    static void Describe( TypeBuilder<TeamRelation>& type );

    std::uint8_t m_relationId = 0;
    SmallVector<TeamMask, cMaxTeams> m_relationSet =
        SmallVector<TeamMask, cMaxTeams>( cMaxTeams, EMPTY_TEAM );
    UtfString m_relationName;
};

/// The teams of a game and their relations. Those of the process come from "scripts/teams.kvp" on first use:
///
///     teams
///     {
///         player
///         enemy
///         raider enemy // below its parent, for which it stands in too
///     }
///     relations
///     {
///         hostility
///         {
///             player "enemy|wild"
///         }
///     }
///
/// One thread at a time adds. Others may look names up meanwhile, but do not ask for relations.
class TeamManager
{
public:
    static TeamManager& Instance();

    /// Adds the teams and relations of a file. A parent may stand after its children.
    void Read( const PTree& file );

    /// The id of a new or known name; none, with a report, when there is no room. What has been said of the
    /// parent holds for the team from now on.
    TeamId AddTeam( UtfStringView name, TeamId parent = {} );

    /// Has a team hold others in a relation, which is made if it is new. That goes for all below either.
    void AddRelation( UtfStringView relation, TeamId first, TeamMask others );

    /// Invalid for an unknown name.
    TeamId FindTeamId( UtfStringView name ) const;

    /// FindTeamId for names in data: an unknown one is logged once, but for "unknown" and the empty one.
    TeamId ReadTeamId( UtfStringView name ) const;

    /// Null for a team without one.
    const UtfString* FindTeamName( TeamId team ) const { return m_names.FindName( team.m_idx ); }

    /// The teams together with all below them.
    TeamMask GetHierarchicalMask( TeamMask teams ) const;

    /// Names with "|" between them, or "all".
    TeamMask ParseMask( UtfStringView text ) const;
    UtfString FormatMask( TeamMask mask ) const;

    Optional<std::uint8_t> FindRelationId( StringHash relation ) const;

    /// FindRelationId for names in data: an unknown one is logged once.
    Optional<std::uint8_t> ReadRelationId( IdString relation ) const;

    /// Whether the first team holds the second so; false for an unknown relation.
    bool HasRelation( StringHash relation, TeamId first, TeamId second ) const;
    bool HasRelationById( std::uint8_t relationId, TeamId first, TeamId second ) const;

    static void Describe( TypeBuilder<TeamManager>& type );

private:
    void SetParent( TeamId team, TeamId parent );
    TeamRelation* GetOrAddRelation( UtfStringView name );
    static bool Serialize( SerializationArchive& archive, TeamManager& teams );

    NameIdTable m_names{ 0, cMaxTeams };
    Vector<TeamMask> m_below = Vector<TeamMask>( cMaxTeams, EMPTY_TEAM ); ///< by team, itself included
    Vector<TeamId> m_naturalOrder;                                        ///< as they were added
    UnorderedMap<TeamId, Vector<TeamId>> m_children;
    Vector<TeamId> m_parents; ///< by team
    UnorderedMap<StringHash, std::uint8_t> m_relationIds;
    UnorderedMap<std::uint8_t, TeamRelation> m_relations;
    std::uint32_t m_relationCounter = 0;
    mutable NameIdTable m_misspelt{ 0, 64 }; ///< what has been logged; a blueprint asks with every spawn
};

/// All worlds share the teams of the process.
inline TeamManager* GetTeamManager( const World& )
{
    return &TeamManager::Instance();
}

} // namespace Vorl
