#pragma once

#include <sstream>

#include <gmock/gmock.h>
#include <platform/pads/Host.h>
#include <platform/win32/Host.h>
#include <platform/win32/Keyboard.h>
#include <support/ReportRecorder.h>

#include <vorl/input/InputContext.h>

/// Writes down what it hears; places and movements in pixels of the desk's window.
struct EventLog final : Vorl::InputListener
{
    using Id = const Vorl::ControllerId&;

    void OnMouseMove( float x, float y, float dx, float dy ) override
    {
        const auto pixels = []( float part, int size ) { return std::round( part * size * 100 ) / 100; };
        Add( "move", pixels( x, 401 ), pixels( y, 200 ), pixels( dx, 401 ), pixels( dy, 200 ) );
    }

    void OnMouseWheel( float steps ) override { Add( "wheel", steps ); }

    void OnKeyDown( Id, std::uint32_t key ) override { Add( "down", key ); }

    void OnKeyUp( Id, std::uint32_t key ) override { Add( "up", key ); }

    void OnText( const Vorl::UtfString& text, const Vorl::UtfString& ) override
    {
        Add( "text", text.View() );
    }

    void OnStick( Id, std::uint32_t stick, float x, float y ) override { Add( "stick", stick, x, y ); }

    void OnTrigger( Id, std::uint32_t trigger, float value ) override { Add( "trigger", trigger, value ); }

    void OnControllerConnection( Id id, std::uint32_t state ) override
    {
        Add( state ? "gone" : "come", id.index );
    }

    void Add( const char* kind, auto... values )
    {
        std::ostringstream line;
        ( ( line << kind ) << ... << ( std::ostringstream() << ' ' << values ).str() );
        lines.push_back( line.str() );
    }

    Texts lines;
};

/// An input context with a framed window of 401 by 200 pixels, which has the focus.
struct Desk : testing::Test
{
    Desk()
    {
        desktop.Reset();
        pads.Reset();
        context.emplace();
        context->AddInputListener( &log );
        Win32::RECT area{ 100, 100, 501, 300 };
        Win32::AdjustWindowRectEx( &area, cStyle, false, 0 );
        window = Win32::CreateWindowExW(
            0, &Procedure, u"", cStyle, area.left, area.top, area.right - area.left, area.bottom - area.top );
        Frame();
    }

    /// Handles the messages, updates the context, and answers the events of both.
    Texts Frame( float seconds = 0.01f )
    {
        for ( Win32::MSG message; Win32::PeekMessageW( &message ); )
            Win32::DispatchMessageW( &message );
        context->Update( seconds );
        log.ProcessEvents( seconds );
        return std::exchange( log.lines, {} );
    }

    Texts Post( unsigned message, Win32::WPARAM first = 0, Win32::LPARAM second = 0 )
    {
        Win32::PostMessageW( window, message, first, second );
        return Frame();
    }

    /// To a pixel of the window.
    Texts MoveTo( int x, int y )
    {
        desktop.MoveMouse( 100 + x, 100 + y );
        return Frame();
    }

    static Win32::LRESULT Procedure(
        Win32::HWND window, unsigned message, Win32::WPARAM first, Win32::LPARAM second )
    {
        return Vorl::InputContext::Instance()->HandleWindowMessage( window, message, first, second );
    }

    static constexpr unsigned cStyle = Win32::WS_VISIBLE | Win32::WS_CAPTION;

    ReportRecorder reports;
    Win32::Host& desktop = Win32::GetHost();
    Pads::Host& pads = Pads::GetHost();
    EventLog log;
    std::optional<Vorl::InputContext> context;
    Win32::HWND window;
};
