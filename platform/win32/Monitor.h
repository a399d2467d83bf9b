#pragma once

#include <cstddef>

#include <platform/win32/Types.h>

/// The monitors of the desktop, which are Host::monitors. Their texts are wchar_t like those of the graphics
/// interfaces, with which they are compared.
namespace Win32
{

using HMONITOR = struct MonitorHandle*;

inline constexpr unsigned MONITORINFOF_PRIMARY = 1;
inline constexpr unsigned ENUM_CURRENT_SETTINGS = ~0u;
inline constexpr unsigned QDC_ONLY_ACTIVE_PATHS = 2;

/// What the calls on the display configuration answer.
enum DisplayConfigResult
{
    ERROR_SUCCESS = 0,
    ERROR_INVALID_PARAMETER = 87,
    ERROR_INSUFFICIENT_BUFFER = 122
};

struct MONITORINFOEXW
{
    RECT rcMonitor;
    unsigned dwFlags = 0;
    wchar_t szDevice[32] = {};
};

struct DEVMODEW
{
    unsigned dmPelsWidth = 0;
    unsigned dmPelsHeight = 0;
    unsigned dmDisplayFrequency = 0;
};

/// Leads from what a card shows to the monitor that shows it.
struct DISPLAYCONFIG_PATH_INFO
{
    struct End
    {
        std::uint64_t adapterId = 0;
        unsigned id = 0;
    };

    End sourceInfo;
    End targetInfo;
};

struct DISPLAYCONFIG_MODE_INFO
{
    unsigned id = 0;
};

enum DISPLAYCONFIG_DEVICE_INFO_TYPE
{
    DISPLAYCONFIG_DEVICE_INFO_GET_SOURCE_NAME = 1,
    DISPLAYCONFIG_DEVICE_INFO_GET_TARGET_NAME = 2
};

/// The first member of each question to DisplayConfigGetDeviceInfo.
struct DISPLAYCONFIG_DEVICE_INFO_HEADER
{
    DISPLAYCONFIG_DEVICE_INFO_TYPE type;
    std::uint64_t adapterId = 0;
    unsigned id = 0;
};

struct DISPLAYCONFIG_SOURCE_DEVICE_NAME
{
    DISPLAYCONFIG_DEVICE_INFO_HEADER header{ DISPLAYCONFIG_DEVICE_INFO_GET_SOURCE_NAME };
    wchar_t viewGdiDeviceName[32] = {};
};

struct DISPLAYCONFIG_TARGET_DEVICE_NAME
{
    DISPLAYCONFIG_DEVICE_INFO_HEADER header{ DISPLAYCONFIG_DEVICE_INFO_GET_TARGET_NAME };
    wchar_t monitorFriendlyDeviceName[64] = {};
};

/// The handle of one of Host::monitors.
HMONITOR GetMonitorHandle( std::size_t index );

bool GetMonitorInfoW( HMONITOR monitor, MONITORINFOEXW* info );
bool EnumDisplaySettingsW( const wchar_t* deviceName, unsigned mode, DEVMODEW* settings );

DisplayConfigResult GetDisplayConfigBufferSizes( unsigned flags, unsigned* pathCount, unsigned* modeCount );
DisplayConfigResult QueryDisplayConfig( unsigned flags, unsigned* pathCount, DISPLAYCONFIG_PATH_INFO* paths,
    unsigned* modeCount, DISPLAYCONFIG_MODE_INFO* modes );
DisplayConfigResult DisplayConfigGetDeviceInfo( DISPLAYCONFIG_DEVICE_INFO_HEADER* question );

} // namespace Win32
