#include <vorl/user/mgdk/UserServicesMGDK.h>

#include <platform/gdk/Services.h>

#include <vorl/base/StringFormat.h>
#include <vorl/report/Report.h>
#include <vorl/base/OutsideText.h>

namespace Vorl
{

using namespace Gdk;

UserServicesMGDK::UserServicesMGDK( const UtfString& scid )
    : m_scid( scid )
{
    if ( XTaskQueueCreate( XTaskQueueDispatchMode::ThreadPool, XTaskQueueDispatchMode::Manual, &m_queue ) <
         0 )
        VORL_ABORT( "SUCCEEDED( result )" );
}

UserServicesMGDK::~UserServicesMGDK()
{
    XTaskQueueCloseHandle( m_queue );
}

XTaskQueueHandle UserServicesMGDK::GetTaskQueue()
{
    return dynamic_cast<UserServicesMGDK&>( GetUserServices() ).m_queue;
}

void UserServicesMGDK::StartOnlineServices()
{
    if ( m_scid.empty() )
        return;
    const XblInitArgs arguments{ m_queue, m_scid.c_str() };
    if ( const HRESULT result = XblInitialize( &arguments ); result < 0 )
        LogInfo( StringFormat( "ERROR: XboxLive initialization failed: 0x%x", unsigned( result ) ).c_str() );
}

void UserServicesMGDK::Initialize()
{
    StartOnlineServices();
    UserServices::Initialize();
}

void UserServicesMGDK::Update( float seconds )
{
    while ( XTaskQueueDispatch( m_queue, XTaskQueuePort::Completion, 0 ) )
        continue;
    UserServices::Update( seconds );
}

void UserServicesMGDK::Suspend()
{
    UserServices::Suspend();
    static XAsyncBlock s_cleanup; // nobody waits for it, so it must outlive everybody
    if ( !m_scid.empty() )
        XblCleanupAsync( &s_cleanup );
}

void UserServicesMGDK::Resume()
{
    StartOnlineServices();
    UserServices::Resume();
}

} // namespace Vorl
