#pragma once

#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include <platform/gdk/Services.h>

namespace Gdk
{

struct Account
{
    XUserLocalId localId = 0;
    std::uint64_t xboxUserId = 0;
    std::string gamertag;
    bool isGuest = false;
};

struct XUser
{
    Account account;
};

/// What comes of asking for a user.
enum class Picker
{
    Chosen,
    Cancelled, ///< if it may be shown
    Refused    ///< the call does not start
};

/// The platform behind the calls. Tests set and read its members:
///
///     Host& host = GetHost();
///     host = {};
///     host.picker = Picker::Cancelled;
///     ...
///     EXPECT_EQ( host.openHandles, 0 );
struct Host
{
    struct Presence
    {
        std::string scid;
        std::string id;
    };

    /// A user who has just signed in; the caller closes the handle.
    XUserHandle SignIn( std::uint64_t xboxUserId );

    // The program hears of these when it dispatches its queue.
    void ChangeUser( XUserLocalId user, XUserChangeEvent event );
    void MoveDevice( const XUserDeviceAssociationChange& change );

    // What the calls answer.
    HRESULT runtimeResult = 0;
    HRESULT queueResult = 0;
    HRESULT servicesResult = 0;
    HRESULT contextResult = 0;
    HRESULT userIdResult = 0;
    HRESULT gameSaveResult = 0;
    HRESULT achievementsResult = 0;
    HRESULT presenceResult = 0;

    std::optional<std::uint32_t> titleId = 0x1234ABCD;
    std::vector<Account> accounts{ { 1, 1001, "Player" } }; ///< without a picker, the first signs in
    Picker picker = Picker::Chosen;
    std::size_t chosenAccount = 0;
    bool holdTasks = false; ///< nothing is ready on any queue

    std::optional<std::string> servicesScid; ///< while the services run

    // By the users' online ids.
    std::map<std::uint64_t, bool> achievementUsers;               ///< whether theirs are loaded
    std::map<std::uint64_t, std::map<std::string, int>> progress; ///< percent; every id is an achievement
    std::map<std::uint64_t, Presence> presence;

    int openHandles = 0; ///< of any kind

    // What the calls work with.

    struct Task
    {
        XTaskQueueHandle queue;
        std::function<void( bool cancelled )> run;
    };

    template<class Routine>
    struct Listener
    {
        XTaskQueueHandle queue;
        void* context;
        Routine routine;
    };

    template<class Routine>
    using Listeners = std::map<RegistrationToken, Listener<Routine>>;

    std::deque<Task> tasks;
    Listeners<UserChangeRoutine> userListeners;
    Listeners<DeviceAssociationRoutine> deviceListeners;

    /// Does the work of a call when its queue comes to it, and completes the call.
    void Start( XAsyncBlock* block, std::function<HRESULT()> work );

    template<class T>
    T* Open( T object )
    {
        ++openHandles;
        return new T( std::move( object ) );
    }

    template<class T>
    void Close( T* object )
    {
        --openHandles;
        delete object;
    }
};

Host& GetHost();

} // namespace Gdk
