#include <vorl/user/steam/WorkshopItemDescriptionSteam.h>

#include <vorl/base/OutsideText.h>
#include <vorl/user/steam/SteamClient.h>

namespace Vorl
{

using namespace Steam;

namespace
{
using Self = WorkshopItemDescriptionSteam;

constexpr std::uint32_t cMaxDetailsAge = 60; // seconds
constexpr std::int32_t cMaxPreviewBytes = 16 << 20;
} // namespace

void WorkshopItemDescriptionSteam::RequestDetails()
{
    m_details.Set(
        SteamUGC()->RequestUGCDetails( GetId(), cMaxDetailsAge ), this, &Self::OnUGCDetailsResult );
}

bool WorkshopItemDescriptionSteam::IsComplete() const
{
    return !m_details.IsActive() && !m_preview.IsActive() && !m_statistics.IsActive();
}

void WorkshopItemDescriptionSteam::OnUGCDetailsResult(
    const SteamUGCRequestUGCDetailsResult_t& record, bool ioFailure )
{
    const ItemDetails& details = record.details;
    if ( ioFailure || details.result != Steam::Result::Ok )
        return LogInfo( "OnUGCDetailsResult failed." );
    SteamFriends()->RequestUserInformation( details.owner, true );
    SetAuthor( SteamFriends()->GetFriendPersonaName( details.owner ) );
    SetDescription( details.description.c_str() );
    SetTitle( details.title.c_str() );
    SetScore( details.score );
    SetTimeCreated( details.timeCreated );
    SetTimeUpdated( details.timeUpdated );
    SetFileSize( details.fileSize );
    SetOwnerId( details.owner );

    const PublishedFileId_t id = GetId();
    m_preview.Set(
        SteamRemoteStorage()->UGCDownload( details.preview, 0 ), this, &Self::OnPreviewFileDownload );
    m_vote.Set( SteamUGC()->GetUserItemVote( id ), this, &Self::OnItemVote );
    m_statisticsQuery.Reset( SteamUGC()->CreateQueryUGCDetailsRequest( &id, 1 ) );
    m_statistics.Set( SteamUGC()->SendQueryUGCRequest( m_statisticsQuery.Get() ), this, &Self::OnDetails );
    if ( !m_statistics.IsActive() )
        m_statisticsQuery.Reset();
}

void WorkshopItemDescriptionSteam::OnPreviewFileDownload(
    const RemoteStorageDownloadUGCResult_t& record, bool ioFailure )
{
    if ( ioFailure || record.size < 0 || record.size > cMaxPreviewBytes )
        return LogInfo( "OnPreviewFileDownload failed." );
    m_previewImage.assign( std::size_t( record.size ), 0 );
    const std::int32_t read = SteamRemoteStorage()->UGCRead(
        record.file, m_previewImage.data(), record.size, 0, cReadUntilFinished );
    LogInfo( read == record.size ? "OnPreviewFileDownload success."
                                 : "OnPreviewFileDownload file size mismatch." );
}

void WorkshopItemDescriptionSteam::OnItemVote( const GetUserItemVoteResult_t& record, bool ioFailure )
{
    if ( ioFailure )
        LogInfo( "OnItemVote failed." );
    else if ( record.up )
        m_ownVote = WorkshopVote::Up;
    else if ( record.down )
        m_ownVote = WorkshopVote::Down;
    else if ( record.skipped )
        m_ownVote = WorkshopVote::Skipped;
}

void WorkshopItemDescriptionSteam::OnDetails( const SteamUGCQueryCompleted_t& record, bool ioFailure )
{
    if ( ioFailure )
        LogInfo( "OnDetails failed." );
    else if ( SteamUGC()->GetQueryUGCStatistic(
                  record.query, 0, cStatisticUniqueSubscriptions, &m_uniqueSubscriptions ) )
        LogInfo( "GetQueryUGCStatistic success." );
    else
        LogInfo( "GetQueryUGCStatistic failed." );
    m_statisticsQuery.Reset();
}

void WorkshopItemDescriptionSteam::OnPersonaStateChange( const PersonaStateChange_t& record )
{
    if ( TellsOfName( record ) && record.user == GetOwnerId() )
        SetAuthor( SteamFriends()->GetFriendPersonaName( record.user ) );
}

} // namespace Vorl
