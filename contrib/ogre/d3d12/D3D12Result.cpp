#include <contrib/ogre/d3d12/D3D12Result.h>

#include <contrib/ogre/d3d12/D3D12CrashDump.h>
#include <vorl/base/StringFormat.h>
#include <vorl/report/Report.h>

#include <OgreException.h>

namespace Ogre
{

ID3D12Device2* g_d3d12DebugDevice = nullptr;

void abortWithHResult( HRESULT result, const std::source_location& location )
{
    if ( g_d3d12DebugDevice && Vorl::IsLoggingEnabled() )
    {
        dumpDebugMessages( *g_d3d12DebugDevice );
        dumpDeviceRemovedData( *g_d3d12DebugDevice );
    }
    Vorl::Abort(
        Vorl::StringFormat( "ERROR: D3D12 failure with HRESULT of 0x%08X", unsigned( result ) ).c_str(), true,
        location );
}

void throwRefusal( HRESULT result, const char* what )
{
    OGRE_EXCEPT( Exception::ERR_RENDERINGAPI_ERROR,
        Vorl::StringFormat( "The card refuses %s (0x%08X)", what, unsigned( result ) ).c_str(), "D3D12" );
}

} // namespace Ogre
