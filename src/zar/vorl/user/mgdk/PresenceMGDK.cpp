#include <vorl/user/mgdk/PresenceMGDK.h>

#include <platform/gdk/Services.h>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/user/mgdk/MGDKUserData.h>
#include <vorl/user/mgdk/UserServicesMGDK.h>

namespace Vorl
{

namespace
{

struct PresenceCall
{
    Gdk::XAsyncBlock block;
    Gdk::XblPresenceRichPresenceIds ids;
    UtfString token;
};

} // namespace

void PresenceMGDK::SetPresence( const UserInfo& user, const UtfString& token )
{
    const PlatformUserContext* context = GetUserContext( user );
    if ( !context )
        return;
    if ( m_scid.size() >= sizeof( Gdk::XblPresenceRichPresenceIds::scid ) )
        return Assert( Message( "ERROR: the SCID is too long for a presence: ", m_scid.size(), " bytes" ) );
    StartPlatformCall<PresenceCall>( m_requests,
        [&]( PresenceCall& call )
        {
            call.token = token;
            m_scid.View().copy( call.ids.scid, m_scid.size() );
            call.ids.presenceId = call.token.c_str();
            return Gdk::XblPresenceSetPresenceAsync( context->GetServices(), true, &call.ids, &call.block );
        } );
}

} // namespace Vorl
