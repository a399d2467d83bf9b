#pragma once

#include <array>
#include <cstddef>

#include <platform/gdk/Runtime.h>

/// The accounts that are signed in on this machine, their devices and their saved games.
namespace Gdk
{

using XUserHandle = struct XUser*;
using XGameSaveProviderHandle = struct XGameSaveProvider*;
using XUserLocalId = std::uint64_t; ///< 0 for nobody
using RegistrationToken = std::uint64_t;
using DeviceId = std::array<std::uint8_t, 32>;

enum class XUserAddOptions
{
    None = 0,
    AllowUi = 4
};

HRESULT XUserAddAsync( XUserAddOptions options, XAsyncBlock* block );

/// The caller closes the handle.
HRESULT XUserAddResult( XAsyncBlock* block, XUserHandle* user );
void XUserCloseHandle( XUserHandle user );

inline constexpr std::size_t cModernGamertagBytes = 97;

HRESULT XUserGetLocalId( XUserHandle user, XUserLocalId* localId );
HRESULT XUserGetIsGuest( XUserHandle user, bool* isGuest );

/// `used` does not count the NUL at the end.
HRESULT XUserGetModernGamertag( XUserHandle user, std::size_t capacity, char* gamertag, std::size_t* used );

enum class XUserChangeEvent
{
    SignedInAgain = 0,
    SigningOut = 1,
    SignedOut = 2
};

struct XUserDeviceAssociationChange
{
    DeviceId device;
    XUserLocalId oldUser;
    XUserLocalId newUser;
};

using UserChangeRoutine = void ( * )( void* context, XUserLocalId user, XUserChangeEvent event );
using DeviceAssociationRoutine = void ( * )( void* context, const XUserDeviceAssociationChange* change );

// A routine runs when its queue is dispatched, and never after it was unregistered.
HRESULT XUserRegisterForChangeEvent(
    XTaskQueueHandle queue, void* context, UserChangeRoutine routine, RegistrationToken* token );
void XUserUnregisterForChangeEvent( RegistrationToken token, bool wait );
HRESULT XUserRegisterForDeviceAssociationChanged(
    XTaskQueueHandle queue, void* context, DeviceAssociationRoutine routine, RegistrationToken* token );
void XUserUnregisterForDeviceAssociationChanged( RegistrationToken token, bool wait );

/// The saved games of one user; the configuration names the game.
HRESULT XGameSaveInitializeProvider(
    XUserHandle user, const char* configurationId, bool syncOnDemand, XGameSaveProviderHandle* provider );
void XGameSaveCloseProvider( XGameSaveProviderHandle provider );

} // namespace Gdk
