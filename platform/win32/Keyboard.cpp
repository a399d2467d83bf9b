#include <platform/win32/Keyboard.h>

#include <algorithm>

#include <platform/win32/Host.h>

namespace Win32
{
namespace
{

/// The state of a key in one of the host's tables. A key with two sides is down while either is.
std::int16_t GetState( const std::array<bool, 256> Host::*table, int key )
{
    Host& host = GetHost();
    const std::lock_guard lock( host.mutex );
    const std::array<bool, 256>& keys = host.*table;
    const unsigned index = unsigned( key );
    if ( index >= keys.size() )
        return 0;
    bool down = keys[index];
    if ( index >= VK_SHIFT && index <= VK_MENU )
    {
        const unsigned left = VK_LSHIFT + ( index - VK_SHIFT ) * 2;
        down = keys[left] || keys[left + 1];
    }
    return down ? std::int16_t( -0x8000 ) : std::int16_t( 0 );
}

} // namespace

std::int16_t GetKeyState( int key )
{
    return GetState( &Host::keysSeen, key );
}

std::int16_t GetAsyncKeyState( int key )
{
    return GetState( &Host::keysDown, key );
}

unsigned ImmGetVirtualKey( HWND )
{
    return GetHost().processedKey;
}

} // namespace Win32
