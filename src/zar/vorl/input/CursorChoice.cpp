#include <vorl/input/CursorChoice.h>

#include <platform/win32/Mouse.h>

#include <vorl/base/UtfString.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

using namespace Win32;

namespace
{

constexpr CursorName cSystemCursors[] = {
    IDC_ARROW, IDC_IBEAM, IDC_SIZEALL, IDC_SIZEWE, IDC_SIZENS, IDC_SIZENESW, IDC_SIZENWSE, IDC_HAND };

/// A bitmap of the image's size, in the colours that a function gives for its pixels.
HBITMAP CreateBitmap(
    const CursorImage& image, std::uint32_t ( *convert )( std::uint32_t pixel, bool isShown ) )
{
    Vector<std::uint32_t> pixels = image.pixels;
    for ( std::uint32_t& pixel : pixels )
        pixel = convert( pixel & 0xFFFFFF, pixel >> 24 > 127 );
    const HDC screen = GetDC( nullptr );
    const HBITMAP bitmap = CreateCompatibleBitmap( screen, image.width, image.height );
    SetDIBits( bitmap, pixels.data(), { .biWidth = image.width, .biHeight = -image.height } );
    ReleaseDC( nullptr, screen );
    return bitmap;
}

HCURSOR CreateCursorFromImage( const CursorImage& image )
{
    const ICONINFO info{ .xHotspot = image.width / 2,
        .yHotspot = image.height / 2,
        .hbmMask = CreateBitmap(
            image, []( std::uint32_t, bool isShown ) { return isShown ? 0x0000FFu : 0xFFFFFFu; } ),
        .hbmColor =
            CreateBitmap( image, []( std::uint32_t color, bool isShown ) { return isShown ? color : 0; } ) };
    const HCURSOR cursor = CreateIconIndirect( &info );
    DeleteObject( info.hbmMask );
    DeleteObject( info.hbmColor );
    return cursor;
}

} // namespace

CursorChoice::CursorChoice()
{
    ChooseSystemCursor( MOUSE_CURSOR_ARROW );
}

template<class Load>
bool CursorChoice::Choose( std::uint32_t key, Load load )
{
    const std::lock_guard lock( m_mutex );
    const auto known = m_cursors.find( key );
    const HCURSOR cursor = known != m_cursors.end() ? known->second : load();
    if ( cursor )
        m_chosen = m_cursors[key] = cursor;
    return cursor;
}

void CursorChoice::ChooseSystemCursor( MouseCursor cursor )
{
    Choose( cursor, [cursor]
        { return cursor < std::size( cSystemCursors ) ? LoadCursorW( cSystemCursors[cursor] ) : nullptr; } );
}

void CursorChoice::ChooseByName( UtfStringView name )
{
    if ( Choose( StringHash::CalcHash( name ),
             [name] { return LoadCursorFromFileA( UtfString( name ).c_str() ); } ) )
        return;
    const Message text( "LoadCursor failed: ", name );
    if ( IsLoggingEnabled() )
        LogWithLocation( text );
    Assert( text );
}

void CursorChoice::AddImage( UtfStringView name, const CursorImage& image )
{
    if ( image.width <= 0 || image.height <= 0 ||
         std::ssize( image.pixels ) != std::int64_t( image.width ) * image.height )
        return Assert( Message( "The pixels of the cursor `", name, "` do not fill its size" ) );
    const HCURSOR cursor = CreateCursorFromImage( image );
    const std::lock_guard lock( m_mutex );
    m_cursors[StringHash::CalcHash( name )] = cursor;
}

HCURSOR CursorChoice::GetChosen() const
{
    const std::lock_guard lock( m_mutex );
    return m_chosen;
}

} // namespace Vorl
