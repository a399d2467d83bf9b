#include <vorl/user/steam/LeaderboardsSteam.h>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/user/steam/SteamClient.h>

namespace Vorl
{

using Steam::BoardRequest;

void LeaderboardsSteam::Update( float )
{
    if ( !m_currentName.empty() &&
         GetRequestStatus( LeaderboardView::Global ) == LeaderboardStatus::Unavailable )
        m_state = LeaderboardStatus::Unavailable;
}

void LeaderboardsSteam::AddLeaderboard(
    const UtfString& name, bool higherIsBetter, const UtfString& displayText )
{
    Leaderboards::AddLeaderboard( name, higherIsBetter, displayText );
    const auto [entry, isNew] = m_views.try_emplace( name );
    if ( isNew )
        for ( const BoardRequest kind :
            { BoardRequest::Global, BoardRequest::AroundUser, BoardRequest::Friends } )
            entry->second[std::size_t( kind )] =
                MakeUnique<LeaderboardDataSteam>( kind, name, higherIsBetter );
}

void LeaderboardsSteam::Clear()
{
    m_views.clear();
}

LeaderboardDataSteam* LeaderboardsSteam::FindView( const UtfString& name, LeaderboardView view ) const
{
    const BoardRequest kind = view == LeaderboardView::AroundUser ? BoardRequest::AroundUser
                              : view == LeaderboardView::Friends  ? BoardRequest::Friends
                                                                  : BoardRequest::Global;
    const auto found = m_views.find( name );
    return found != m_views.end() ? found->second[std::size_t( kind )].get() : nullptr;
}

LeaderboardDataSteam* LeaderboardsSteam::FindAddedView( const UtfString& name, LeaderboardView view )
{
    LeaderboardDataSteam* const data = FindView( name, view );
    if ( !data && m_unknown.insert( name ).second )
        Assert( Message( "There is no leaderboard '", name, "': it was never added" ) );
    return data;
}

LeaderboardDataSteam* LeaderboardsSteam::FindViewToRead( LeaderboardView view ) const
{
    return view == LeaderboardView::RequestedFriends ? FindView( m_friendsName, LeaderboardView::Friends )
                                                     : FindView( m_currentName, view );
}

void LeaderboardsSteam::UploadScore( const UserInfo&, const UtfString& name, const LeaderboardScore& score )
{
    if ( LeaderboardDataSteam* data = FindAddedView( name, LeaderboardView::Global ) )
        data->UploadScore( score );
}

void LeaderboardsSteam::RequestScores( const UtfString& name, LeaderboardView view )
{
    m_state = LeaderboardStatus::InFlight;
    m_currentName = name;
    if ( LeaderboardDataSteam* data = FindAddedView( name, view ) )
        data->RequestEntries();
}

void LeaderboardsSteam::RequestFriendsScores( const UtfString& name )
{
    m_friendsName = name;
    if ( LeaderboardDataSteam* data = FindAddedView( name, LeaderboardView::Friends ) )
        data->RequestEntries();
}

LeaderboardStatus LeaderboardsSteam::GetRequestStatus( LeaderboardView view ) const
{
    const LeaderboardDataSteam* data = FindViewToRead( view );
    return data ? data->GetStatus() : LeaderboardStatus::Unavailable;
}

const LeaderboardEntry* LeaderboardsSteam::GetEntries( LeaderboardView view ) const
{
    return GetRequestStatus( view ) == LeaderboardStatus::Ready ? FindViewToRead( view )->GetEntries()
                                                                : GetDefaultEntry();
}

int LeaderboardsSteam::GetEntryCount( LeaderboardView view ) const
{
    const LeaderboardDataSteam* data = FindViewToRead( view );
    return data ? data->GetEntryCount() : 0;
}

int LeaderboardsSteam::GetTotalEntryCount( LeaderboardView view ) const
{
    const LeaderboardDataSteam* data = FindViewToRead( view );
    return data ? data->GetTotalEntryCount() : 0;
}

void LeaderboardsSteam::ShowProfile( std::uint64_t userId, const UtfString& )
{
    ShowOverlayPage( "https://steamcommunity.com/profiles/", userId );
}

} // namespace Vorl
