#include <platform/win32/Mouse.h>

#include <fstream>
#include <list>

#include <platform/win32/Host.h>

namespace Win32
{
namespace
{

/// Cursors live as long as the process, as nobody ever destroys one.
HCURSOR Keep( Cursor cursor )
{
    static std::list<Cursor>& s_cursors = *new std::list<Cursor>;
    const std::lock_guard lock( GetHost().mutex );
    return &s_cursors.emplace_back( std::move( cursor ) );
}

template<class T>
T Exchange( T Host::*member, T value )
{
    Host& host = GetHost();
    const std::lock_guard lock( host.mutex );
    return std::exchange( host.*member, std::move( value ) );
}

} // namespace

HCURSOR LoadCursorW( CursorName name )
{
    // The system has one of each.
    static std::map<CursorName, HCURSOR> s_loaded;
    const std::lock_guard lock( GetHost().mutex );
    HCURSOR& cursor = s_loaded[name];
    if ( !cursor )
        cursor = Keep( { name } );
    return cursor;
}

HCURSOR LoadCursorFromFileA( const char* path )
{
    return std::ifstream( path ).get() < 0 ? nullptr : Keep( { 0, path } );
}

HCURSOR CreateIconIndirect( const ICONINFO* info )
{
    return Keep( { 0, "", { info->xHotspot, info->yHotspot }, *info->hbmMask, *info->hbmColor } );
}

HCURSOR SetCursor( HCURSOR cursor )
{
    return Exchange( &Host::cursor, cursor );
}

bool SetCursorPos( int x, int y )
{
    GetHost().MoveMouse( x, y );
    return true;
}

bool ClipCursor( const RECT* rectangle )
{
    Exchange( &Host::cursorClip, rectangle ? std::optional( *rectangle ) : std::nullopt );
    return true;
}

HWND SetCapture( HWND window )
{
    return Exchange( &Host::capture, window );
}

bool ReleaseCapture()
{
    Exchange( &Host::capture, HWND() );
    return true;
}

bool TrackMouseEvent( TRACKMOUSEEVENT* request )
{
    if ( request->dwFlags & TME_LEAVE )
        Exchange( &Host::leaveWatcher, request->hwndTrack );
    return true;
}

} // namespace Win32
