#include <platform/pads/Host.h>

#include <platform/win32/Host.h>

namespace Pads
{
namespace
{

void AnnounceDeviceChange()
{
    Win32::Host& desktop = Win32::GetHost();
    const std::lock_guard lock( desktop.mutex );
    for ( const auto& [handle, window] : desktop.windows )
        Win32::PostMessageW( handle, Win32::WM_DEVICECHANGE, 0, 0 );
}

} // namespace

XInputPad& Host::PlugXInput( std::uint32_t slot )
{
    AnnounceDeviceChange();
    return slots.at( slot ).emplace();
}

void Host::UnplugXInput( std::uint32_t slot )
{
    AnnounceDeviceChange();
    slots.at( slot ).reset();
}

Joystick& Host::PlugJoystick( std::uint32_t instance, Joystick joystick )
{
    AnnounceDeviceChange();
    return joysticks[instance] = joystick;
}

void Host::UnplugJoystick( std::uint32_t instance )
{
    AnnounceDeviceChange();
    joysticks.erase( instance );
}

void Host::Reset()
{
    *this = {};
}

HRESULT Host::ResultOf( std::string_view call ) const
{
    const auto found = failures.find( call );
    return found != failures.end() ? found->second : 0;
}

Host& GetHost()
{
    static Host s_host;
    return s_host;
}

} // namespace Pads
