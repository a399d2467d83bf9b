#include <vorl/application/ApplicationWin32.h>

#include <cstdlib>

#include <platform/gdk/Runtime.h>
#include <platform/steam/Client.h>

#include <vorl/base/Lexical.h>
#include <vorl/base/StringFormat.h>
#include <vorl/config/ConfigVariable.h>
#include <vorl/platform/PackageIdentity.h>
#include <vorl/report/Report.h>

namespace Vorl
{

// An installed application package has the console platform's services instead.
static ConfigVariable<bool> s_disableSteam( "disable_steam", 4, IsPackaged() );

static void StartGameRuntime( ApplicationDesc& desc )
{
    if ( Gdk::XGameRuntimeInitialize() < 0 )
        VORL_ABORT( "SUCCEEDED( ::XGameRuntimeInitialize() )" );
    if ( std::uint32_t titleId = 0; Gdk::XGameGetXboxTitleId( &titleId ) >= 0 )
        desc.m_platformValues["SCID"] = StringFormat( "00000000-0000-0000-0000-%012x", titleId );
}

static bool StartSteam( ApplicationDesc& desc )
{
    if ( !Steam::SteamAPI_IsSteamRunning() || !Steam::SteamAPI_Init() )
        return false;
    desc.m_platformValues["STEAM_ID"] = lexical_cast<UtfString>( Steam::SteamUtils()->GetAppID() );
    return true;
}

void ApplicationWin32::InitPlatformServices()
{
    if ( IsPackaged() )
        StartGameRuntime( GetDesc() );
    else if ( !s_disableSteam.Get() && !StartSteam( GetDesc() ) )
    {
        LogWithLocation( "ERROR: failed to initialize Steam services. If problem persists, try restarting "
                         "Steam application!" );
        RequestExit( EXIT_FAILURE );
    }
    ApplicationAbstract::InitPlatformServices();
}

} // namespace Vorl
