#pragma once

#include <platform/gdk/Runtime.h>

#include <vorl/base/UtfString.h>
#include <vorl/user/Request.h>
#include <vorl/user/UserServices.h>

namespace Vorl
{

/// Owns the queue on which the Microsoft platform answers, and dispatches it at the start of every update. The
/// online services run while the application is not suspended.
class UserServicesMGDK final : public UserServices
{
public:
    /// Without a service configuration id the online services are not used.
    explicit UserServicesMGDK( const UtfString& scid );

    /// Calls that are pending end as cancelled, before their services go.
    ~UserServicesMGDK() override;

    void Initialize() override;
    void Update( float seconds ) override;
    void Suspend() override;
    void Resume() override;

    /// The queue of the application's services, which have to be these.
    static Gdk::XTaskQueueHandle GetTaskQueue();

private:
    void StartOnlineServices();

    UtfString m_scid;
    Gdk::XTaskQueueHandle m_queue = nullptr;
};

/// Starts a call whose parameters have the member `block`, by `start( parameters )`. False when it did not start.
template<class Parameters, class Start>
bool StartPlatformCall(
    const RequestLink& link, Start start, typename Request<Parameters>::Handler handler = {} )
{
    auto request = MakeUnique<Request<Parameters>>( link, std::move( handler ) );
    request->parameters.block = { UserServicesMGDK::GetTaskQueue(), request.get(),
        []( Gdk::XAsyncBlock* block ) { Request<Parameters>::Complete( 0, block->context ); } };
    if ( start( request->parameters ) < 0 )
        return false;
    request.release();
    return true;
}

} // namespace Vorl
