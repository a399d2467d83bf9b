#include <platform/win32/Monitor.h>

#include <algorithm>

#include <platform/win32/Host.h>

namespace Win32
{
namespace
{

std::vector<Host::Monitor> CopyMonitors()
{
    Host& host = GetHost();
    const std::lock_guard lock( host.mutex );
    return host.monitors;
}

/// The monitors that an active path leads to. A path's two ends and its mode bear the monitor's index.
std::vector<unsigned> FindActivePaths()
{
    const auto monitors = CopyMonitors();
    std::vector<unsigned> paths;
    for ( unsigned index = 0; index < monitors.size(); ++index )
        if ( monitors[index].friendlyName )
            paths.push_back( index );
    return paths;
}

template<std::size_t Size>
void CopyText( wchar_t ( &target )[Size], const std::wstring& text )
{
    target[text.copy( target, Size - 1 )] = 0;
}

} // namespace

HMONITOR GetMonitorHandle( std::size_t index )
{
    return reinterpret_cast<HMONITOR>( index + 1 );
}

bool GetMonitorInfoW( HMONITOR monitor, MONITORINFOEXW* info )
{
    const auto monitors = CopyMonitors();
    const std::size_t index = reinterpret_cast<std::size_t>( monitor ) - 1;
    if ( index >= monitors.size() )
        return false;
    info->rcMonitor = monitors[index].area;
    info->dwFlags = monitors[index].primary ? MONITORINFOF_PRIMARY : 0;
    CopyText( info->szDevice, monitors[index].deviceName );
    return true;
}

bool EnumDisplaySettingsW( const wchar_t* deviceName, unsigned mode, DEVMODEW* settings )
{
    const auto monitors = CopyMonitors();
    const auto found = std::ranges::find( monitors, deviceName, &Host::Monitor::deviceName );
    if ( mode != ENUM_CURRENT_SETTINGS || found == monitors.end() )
        return false;
    const RECT& area = found->area;
    *settings = { unsigned( area.right - area.left ), unsigned( area.bottom - area.top ), found->frequency };
    return true;
}

DisplayConfigResult GetDisplayConfigBufferSizes( unsigned, unsigned* pathCount, unsigned* modeCount )
{
    *pathCount = *modeCount = unsigned( FindActivePaths().size() );
    return ERROR_SUCCESS;
}

DisplayConfigResult QueryDisplayConfig( unsigned, unsigned* pathCount, DISPLAYCONFIG_PATH_INFO* paths,
    unsigned* modeCount, DISPLAYCONFIG_MODE_INFO* modes )
{
    const std::vector<unsigned> active = FindActivePaths();
    if ( active.size() > std::min( *pathCount, *modeCount ) )
        return ERROR_INSUFFICIENT_BUFFER;
    *pathCount = *modeCount = unsigned( active.size() );
    for ( const unsigned id : active )
    {
        *paths++ = { { .id = id }, { .id = id } };
        *modes++ = { id };
    }
    return ERROR_SUCCESS;
}

DisplayConfigResult DisplayConfigGetDeviceInfo( DISPLAYCONFIG_DEVICE_INFO_HEADER* question )
{
    const auto monitors = CopyMonitors();
    if ( question->id >= monitors.size() )
        return ERROR_INVALID_PARAMETER;
    const Host::Monitor& monitor = monitors[question->id];
    if ( question->type == DISPLAYCONFIG_DEVICE_INFO_GET_SOURCE_NAME )
        CopyText( reinterpret_cast<DISPLAYCONFIG_SOURCE_DEVICE_NAME*>( question )->viewGdiDeviceName,
            monitor.deviceName );
    else
        CopyText( reinterpret_cast<DISPLAYCONFIG_TARGET_DEVICE_NAME*>( question )->monitorFriendlyDeviceName,
            monitor.friendlyName.value_or( L"" ) );
    return ERROR_SUCCESS;
}

} // namespace Win32
