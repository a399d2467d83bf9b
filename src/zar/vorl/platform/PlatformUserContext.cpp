#include <vorl/platform/PlatformUserContext.h>

#include <cstdio>

#include <platform/gdk/Services.h>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{
namespace
{

void Check(
    Gdk::HRESULT result, const char* call, std::source_location location = std::source_location::current() )
{
    if ( result >= 0 )
        return;
    char digits[9];
    std::snprintf( digits, sizeof( digits ), "%x", unsigned( result ) );
    Assert( Message( "ERROR: ", call, " failed with result=0x", digits ), location );
}

} // namespace

PlatformUserContext::PlatformUserContext( Gdk::XUser* user, const UtfString& configurationId )
    : m_user( user )
{
    Check( Gdk::XblContextCreateHandle( user, &m_services ), "XblContextCreateHandle" );
    Check( Gdk::XblContextGetXboxUserId( m_services, &m_xboxUserId ), "XblContextGetXboxUserId" );
    if ( !configurationId.empty() )
        Check( Gdk::XGameSaveInitializeProvider( user, configurationId.c_str(), false, &m_gameSaveProvider ),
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
