#include <vorl/platform/PlatformUserContext.h>

#include <platform/gdk/Services.h>

#include <vorl/platform/PlatformResult.h>

namespace Vorl
{

PlatformUserContext::PlatformUserContext( Gdk::XUser* user, const UtfString& configurationId )
    : m_user( user )
{
    CheckPlatformResult( Gdk::XblContextCreateHandle( user, &m_services ), "XblContextCreateHandle" );
    CheckPlatformResult(
        Gdk::XblContextGetXboxUserId( m_services, &m_xboxUserId ), "XblContextGetXboxUserId" );
    if ( !configurationId.empty() )
        CheckPlatformResult(
            Gdk::XGameSaveInitializeProvider( user, configurationId.c_str(), false, &m_gameSaveProvider ),
            "XGameSaveInitializeProvider" );
}

PlatformUserContext::~PlatformUserContext()
{
    if ( m_gameSaveProvider )
        Gdk::XGameSaveCloseProvider( m_gameSaveProvider );
    if ( m_services )
        Gdk::XblContextCloseHandle( m_services );
    Gdk::XUserCloseHandle( m_user );
}

} // namespace Vorl
