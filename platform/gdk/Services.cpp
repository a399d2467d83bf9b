#include <platform/gdk/Services.h>

#include <algorithm>

#include <platform/gdk/Host.h>

namespace Gdk
{

struct XblContext
{
    std::uint64_t xboxUserId;
};

struct XblAchievementsManagerResult
{
    std::string id;
    XblAchievement achievement;
};

namespace
{

constexpr int cAchievedPercent = 100;

/// What a call answers that is set to answer `result`.
HRESULT WhileRunning( HRESULT result )
{
    return GetHost().servicesScid ? result : E_FAIL;
}

/// What a call about one user's achievements answers.
HRESULT ForUser( std::uint64_t xboxUserId )
{
    const HRESULT result = XblAchievementsManagerIsUserInitialized( xboxUserId );
    return result < 0 ? result : GetHost().achievementsResult;
}

} // namespace

HRESULT XblInitialize( const XblInitArgs* args )
{
    if ( GetHost().servicesResult >= 0 )
        GetHost().servicesScid = args->scid;
    return GetHost().servicesResult;
}

HRESULT XblCleanupAsync( XAsyncBlock* block )
{
    GetHost().servicesScid.reset();
    GetHost().Start( block, [] { return 0; } );
    return 0;
}

HRESULT XblContextCreateHandle( XUserHandle user, XblContextHandle* context )
{
    if ( GetHost().contextResult >= 0 )
        *context = GetHost().Open( XblContext{ user->account.xboxUserId } );
    return GetHost().contextResult;
}

HRESULT XblContextGetXboxUserId( XblContextHandle context, std::uint64_t* xboxUserId )
{
    if ( !context )
        return E_INVALIDARG;
    if ( GetHost().userIdResult >= 0 )
        *xboxUserId = context->xboxUserId;
    return GetHost().userIdResult;
}

void XblContextCloseHandle( XblContextHandle context )
{
    GetHost().Close( context );
}

HRESULT XblAchievementsManagerAddLocalUser( XUserHandle user, XTaskQueueHandle )
{
    const HRESULT result = user ? WhileRunning( GetHost().achievementsResult ) : E_INVALIDARG;
    if ( result >= 0 )
        GetHost().achievementUsers.try_emplace( user->account.xboxUserId, false );
    return result;
}

HRESULT XblAchievementsManagerRemoveLocalUser( XUserHandle user )
{
    return user && GetHost().achievementUsers.erase( user->account.xboxUserId ) ? 0 : E_INVALIDARG;
}

HRESULT XblAchievementsManagerDoWork()
{
    const HRESULT result = WhileRunning( 0 );
    for ( auto& [user, isLoaded] : GetHost().achievementUsers )
        isLoaded |= result >= 0;
    return result;
}

HRESULT XblAchievementsManagerIsUserInitialized( std::uint64_t xboxUserId )
{
    const auto found = GetHost().achievementUsers.find( xboxUserId );
    return WhileRunning( found != GetHost().achievementUsers.end() && found->second ? 0 : E_FAIL );
}

HRESULT XblAchievementsManagerUpdateAchievement(
    std::uint64_t xboxUserId, const char* id, std::uint8_t percent )
{
    const HRESULT result = ForUser( xboxUserId );
    if ( result >= 0 )
    {
        int& progress = GetHost().progress[xboxUserId][id];
        progress = std::max<int>( progress, percent );
    }
    return result;
}

HRESULT XblAchievementsManagerGetAchievement(
    std::uint64_t xboxUserId, const char* id, XblAchievementsManagerResultHandle* result )
{
    if ( const HRESULT failure = ForUser( xboxUserId ); failure < 0 )
        return failure;
    using enum XblAchievementProgressState;
    const auto& progress = GetHost().progress[xboxUserId];
    const auto found = progress.find( id );
    const auto state = found == progress.end()            ? NotStarted
                       : found->second < cAchievedPercent ? InProgress
                                                          : Achieved;
    *result = GetHost().Open( XblAchievementsManagerResult{ id, { nullptr, state } } );
    ( *result )->achievement.id = ( *result )->id.c_str();
    return 0;
}

HRESULT XblAchievementsManagerResultGetAchievements(
    XblAchievementsManagerResultHandle result, const XblAchievement** achievements, std::size_t* count )
{
    *achievements = &result->achievement;
    *count = 1;
    return 0;
}

void XblAchievementsManagerResultCloseHandle( XblAchievementsManagerResultHandle result )
{
    GetHost().Close( result );
}

HRESULT XblPresenceSetPresenceAsync(
    XblContextHandle context, bool, const XblPresenceRichPresenceIds* ids, XAsyncBlock* block )
{
    const HRESULT result = context ? WhileRunning( GetHost().presenceResult ) : E_INVALIDARG;
    if ( result >= 0 )
        GetHost().Start( block,
            [user = context->xboxUserId, ids]
            {
                GetHost().presence[user] = { ids->scid, ids->presenceId };
                return 0;
            } );
    return result;
}

} // namespace Gdk
