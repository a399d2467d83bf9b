#pragma once

#include <platform/gdk/User.h>

/// The online services: achievements and presence. They answer between XblInitialize and XblCleanupAsync,
/// and remember their users in the time between.
namespace Gdk
{

using XblContextHandle = struct XblContext*;
using XblAchievementsManagerResultHandle = struct XblAchievementsManagerResult*;

struct XblInitArgs
{
    XTaskQueueHandle queue;
    const char* scid;
};

HRESULT XblInitialize( const XblInitArgs* args );
HRESULT XblCleanupAsync( XAsyncBlock* block );

/// The services for one user.
HRESULT XblContextCreateHandle( XUserHandle user, XblContextHandle* context );
HRESULT XblContextGetXboxUserId( XblContextHandle context, std::uint64_t* xboxUserId );
void XblContextCloseHandle( XblContextHandle context );

enum class XblAchievementProgressState
{
    Achieved = 1,
    NotStarted = 2,
    InProgress = 3
};

struct XblAchievement
{
    const char* id;
    XblAchievementProgressState progressState;
};

/// The user's achievements are loaded by the next XblAchievementsManagerDoWork.
HRESULT XblAchievementsManagerAddLocalUser( XUserHandle user, XTaskQueueHandle queue );
HRESULT XblAchievementsManagerRemoveLocalUser( XUserHandle user );
HRESULT XblAchievementsManagerDoWork();
HRESULT XblAchievementsManagerIsUserInitialized( std::uint64_t xboxUserId );

/// Progress never goes back; 100 or more achieves.
HRESULT XblAchievementsManagerUpdateAchievement(
    std::uint64_t xboxUserId, const char* id, std::uint8_t percent );

/// The caller closes the result, which owns its list.
HRESULT XblAchievementsManagerGetAchievement(
    std::uint64_t xboxUserId, const char* id, XblAchievementsManagerResultHandle* result );
HRESULT XblAchievementsManagerResultGetAchievements(
    XblAchievementsManagerResultHandle result, const XblAchievement** achievements, std::size_t* count );
void XblAchievementsManagerResultCloseHandle( XblAchievementsManagerResultHandle result );

struct XblPresenceRichPresenceIds
{
    char scid[40];
    const char* presenceId;
    const char** tokenIds;
    std::size_t tokenIdCount;
};

HRESULT XblPresenceSetPresenceAsync( XblContextHandle context, bool isActiveInTitle,
    const XblPresenceRichPresenceIds* ids, XAsyncBlock* block );

} // namespace Gdk
