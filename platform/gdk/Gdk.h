#pragma once

#include <cstdint>

/// The part of the game runtime that the engine calls, under the names it has there. It works in memory;
/// tests choose its answers through GetHost. A negative result is a failure.
namespace Gdk
{

using HRESULT = std::int32_t;
using XUserHandle = struct XUser*;
using XblContextHandle = struct XblContext*;
using XGameSaveProviderHandle = struct XGameSaveProvider*;

void XUserCloseHandle( XUserHandle user );

/// The services for one user.
HRESULT XblContextCreateHandle( XUserHandle user, XblContextHandle* context );
HRESULT XblContextGetXboxUserId( XblContextHandle context, std::uint64_t* xboxUserId );
void XblContextCloseHandle( XblContextHandle context );

/// The saved games of one user; the configuration names the game.
HRESULT XGameSaveInitializeProvider(
    XUserHandle user, const char* configurationId, bool syncOnDemand, XGameSaveProviderHandle* provider );
void XGameSaveCloseProvider( XGameSaveProviderHandle provider );

struct Host
{
    /// A user who has just signed in; the caller closes the handle.
    XUserHandle SignIn( std::uint64_t xboxUserId );

    // What the calls answer.
    HRESULT contextResult = 0;
    HRESULT userIdResult = 0;
    HRESULT gameSaveResult = 0;

    int openHandles = 0; ///< of any kind
};

Host& GetHost();

} // namespace Gdk
