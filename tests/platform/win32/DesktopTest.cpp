#include <vector>

#include <gtest/gtest.h>

#include <platform/win32/Host.h>
#include <platform/win32/Keyboard.h>

using namespace Win32;

namespace
{

std::vector<MSG> g_received;

/// What a window has been told since it was asked last, without the parameters.
std::vector<unsigned> TakeNumbers()
{
    std::vector<unsigned> numbers;
    for ( const MSG& message : std::exchange( g_received, {} ) )
        numbers.push_back( message.message );
    return numbers;
}

using Numbers = std::vector<unsigned>;

class Desktop : public testing::Test
{
protected:
    void SetUp() override
    {
        m_host.Reset();
        m_window = Create( 100, 50 );
        g_received.clear();
    }

    void TearDown() override { m_host.Reset(); }

    /// A framed window whose client area is 640 x 480 and starts at the given place of the screen.
    static HWND Create( int x, int y )
    {
        constexpr unsigned cStyle = WS_VISIBLE | WS_CAPTION;
        RECT area{ x, y, x + 640, y + 480 };
        AdjustWindowRectEx( &area, cStyle, false, 0 );
        return CreateWindowExW( 0, &Procedure, u"test", cStyle, area.left, area.top, area.right - area.left,
            area.bottom - area.top );
    }

    static LRESULT Procedure( HWND window, unsigned message, WPARAM wParam, LPARAM lParam )
    {
        g_received.push_back( { window, message, wParam, lParam } );
        return DefWindowProcW( window, message, wParam, lParam );
    }

    /// The program's message loop.
    static void Pump()
    {
        for ( MSG message; PeekMessageW( &message ); )
        {
            DispatchMessageW( &message );
            TranslateMessage( &message );
        }
    }

    Host& m_host = GetHost();
    HWND m_window = nullptr;
};

} // namespace

TEST_F( Desktop, TellsAWindowItsSizeAndFocus )
{
    const HWND second = Create( 0, 0 );
    EXPECT_EQ( TakeNumbers(), ( Numbers{ WM_CREATE, WM_SIZE, WM_KILLFOCUS, WM_SETFOCUS } ) );

    SetWindowPos( second, nullptr, 0, 0, 216, 231, SWP_FRAMECHANGED );
    ASSERT_EQ( g_received.size(), 2u );
    EXPECT_EQ( g_received[1].message, WM_SIZE );
    EXPECT_EQ( g_received[1].lParam, MAKELPARAM( 200, 192 ) );
    g_received.clear();

    ShowWindow( second, SW_FORCEMINIMIZE );
    EXPECT_TRUE( IsIconic( second ) );
    ASSERT_EQ( g_received.size(), 2u );
    EXPECT_EQ( g_received[0].wParam, SIZE_MINIMIZED );
    EXPECT_EQ( g_received[1].message, WM_KILLFOCUS );
    ShowWindow( second, SW_RESTORE );
    EXPECT_EQ( m_host.focus, second );
    g_received.clear();

    PostMessageW( second, WM_CLOSE, 0, 0 );
    Pump();
    EXPECT_EQ( TakeNumbers(), ( Numbers{ WM_CLOSE, WM_KILLFOCUS, WM_DESTROY } ) );
    EXPECT_FALSE( PostMessageW( second, WM_USER, 0, 0 ) );
}

TEST_F( Desktop, EndsAfterTheLastMessage )
{
    PostQuitMessage( 3 );
    PostMessageW( m_window, WM_USER + 1, 0, 0 );
    MSG message;
    ASSERT_TRUE( PeekMessageW( &message ) );
    EXPECT_EQ( message.message, WM_USER + 1 );
    ASSERT_TRUE( PeekMessageW( &message ) );
    EXPECT_EQ( message.message, WM_QUIT );
    EXPECT_EQ( message.wParam, 3u );
    EXPECT_FALSE( PeekMessageW( &message ) );
}

TEST_F( Desktop, TypesWithKeys )
{
    m_host.PressKey( VK_RSHIFT );
    m_host.PressKey( 'A' );
    m_host.PressKey( 'A' ); // held for long
    m_host.ReleaseKey( 'A' );
    EXPECT_LT( GetAsyncKeyState( VK_SHIFT ), 0 );
    EXPECT_EQ( GetKeyState( VK_SHIFT ), 0 ); // not seen yet
    Pump();
    EXPECT_LT( GetKeyState( VK_RSHIFT ), 0 );
    EXPECT_EQ( GetKeyState( VK_LSHIFT ), 0 );
    EXPECT_EQ( GetAsyncKeyState( 'A' ), 0 );

    const struct
    {
        unsigned message;
        WPARAM wParam;
        bool repeated;
    } expected[] = {
        { WM_KEYDOWN, VK_SHIFT, false },
        { WM_KEYDOWN, 'A', false },
        { WM_CHAR, 'A', false },
        { WM_KEYDOWN, 'A', true },
        { WM_CHAR, 'A', true },
        { WM_KEYUP, 'A', true },
    };

    ASSERT_EQ( g_received.size(), std::size( expected ) );
    for ( std::size_t i = 0; i < std::size( expected ); ++i )
    {
        EXPECT_EQ( g_received[i].message, expected[i].message ) << i;
        EXPECT_EQ( g_received[i].wParam, expected[i].wParam ) << i;
        EXPECT_EQ( ( g_received[i].lParam & 0x40000000 ) != 0, expected[i].repeated ) << i;
    }
    g_received.clear();

    m_host.PressKey( VK_LMENU );
    m_host.PressKey( 'F' );
    Pump();
    EXPECT_EQ( TakeNumbers(), ( Numbers{ WM_SYSKEYDOWN, WM_SYSKEYDOWN } ) );
}

TEST_F( Desktop, SendsTheMouseToTheWindowBelowIt )
{
    m_host.MoveMouse( 110, 70 );
    m_host.PressKey( VK_XBUTTON2 );
    Pump();
    ASSERT_EQ( g_received.size(), 2u );
    EXPECT_EQ( g_received[0].lParam, MAKELPARAM( 10, 20 ) );
    EXPECT_EQ( g_received[1].message, WM_XBUTTONDOWN );
    EXPECT_EQ( g_received[1].wParam >> 16, XBUTTON2 );
    g_received.clear();

    TRACKMOUSEEVENT request{ TME_LEAVE, m_window };
    TrackMouseEvent( &request );
    m_host.MoveMouse( 5, 5 );
    m_host.MoveMouse( 4, 4 );
    Pump();
    EXPECT_EQ( TakeNumbers(), Numbers{ WM_MOUSELEAVE } );

    SetCapture( m_window );
    SetCursorPos( 90, 45 );
    Pump();
    ASSERT_EQ( g_received.size(), 1u );
    EXPECT_EQ( GET_X_LPARAM( g_received[0].lParam ), -10 );
    EXPECT_EQ( GET_Y_LPARAM( g_received[0].lParam ), -5 );
    ReleaseCapture();

    const RECT cage{ 10, 10, 20, 20 };
    ClipCursor( &cage );
    m_host.MoveMouse( 500, 0 );
    EXPECT_EQ( m_host.mouse, ( POINT{ 19, 10 } ) );
}

TEST_F( Desktop, MakesCursorsFromImages )
{
    // Two rows of three pixels, each row 9 bytes long and padded to 12.
    std::uint8_t bits[24] = {};
    bits[12 + 3] = 0x11;
    bits[12 + 4] = 0x22;
    bits[12 + 5] = 0x33;
    BITMAPINFOHEADER header;
    header.biWidth = 3;
    header.biHeight = -2;
    header.biBitCount = 24;
    const HBITMAP image = CreateCompatibleBitmap( nullptr, 3, 2 );
    EXPECT_EQ( SetDIBits( image, bits, header ), 2 );
    const ICONINFO info{ false, 1, 1, image, image };
    const HCURSOR cursor = CreateIconIndirect( &info );
    DeleteObject( image );

    SetCursor( cursor );
    ASSERT_TRUE( m_host.cursor && m_host.cursor->image );
    Bitmap shown = *m_host.cursor->image;
    EXPECT_EQ( shown.At( 1, 1 ), 0x332211u );
    EXPECT_EQ( shown.At( 1, 0 ), 0u );
    EXPECT_EQ( LoadCursorFromFileA( "/missing.cur" ), nullptr );
}
