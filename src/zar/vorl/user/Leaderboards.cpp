#include <vorl/user/Leaderboards.h>

namespace Vorl
{

void Leaderboards::AddLeaderboard( const UtfString& name, bool higherIsBetter, const UtfString& )
{
    m_boards.try_emplace( name, higherIsBetter );
}

const LeaderboardEntry* Leaderboards::GetDefaultEntry()
{
    static const LeaderboardEntry s_entry;
    return &s_entry;
}

} // namespace Vorl
