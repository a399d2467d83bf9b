#pragma once

#include <vorl/reflection/TypeName.h>

namespace Vorl
{

class SerializationArchive;

inline constexpr std::uint32_t cMaxTeams = 32;

/// A side that entities are on; TeamManager knows its name and what it thinks of the others.
struct TeamId
{
    std::uint32_t m_idx = 0xFFFFFFFF;

    constexpr bool IsValid() const { return m_idx != 0xFFFFFFFF; }

    constexpr std::uint32_t GetHash() const { return m_idx; }

    constexpr bool operator==( const TeamId& ) const = default;

    static void Describe( TypeBuilder<TeamId>& type );
};

/// A set of teams, a bit for each.
enum TeamMask : std::uint32_t
{
    EMPTY_TEAM = 0
};

inline constexpr TeamMask cAllTeams = TeamMask( 0xFFFFFFFF );

constexpr TeamMask& operator|=( TeamMask& mask, TeamMask more )
{
    return mask = TeamMask( mask | more );
}

/// Empty for an id that has no bit.
constexpr TeamMask ToTeamMask( TeamId team )
{
    return team.m_idx < cMaxTeams ? TeamMask( 1u << team.m_idx ) : EMPTY_TEAM;
}

/// Stores a set as the names of the process's teams with "|" between them, as "all", or as "unknown" for none.
bool SerializeTeamMask( SerializationArchive& archive, TeamMask& mask, const char* name );

} // namespace Vorl
