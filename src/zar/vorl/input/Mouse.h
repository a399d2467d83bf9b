#pragma once

#include <atomic>
#include <bitset>

#include <vorl/base/Rect.h>
#include <vorl/base/SmallVector.h>
#include <vorl/base/Variant.h>
#include <vorl/input/Controller.h>
#include <vorl/input/CursorChoice.h>
#include <vorl/math/Vector2.h>

namespace Vorl
{

class InputContext;

enum MouseMode
{
    MOUSE_MODE_RELATIVE, ///< no cursor; only movements count
    MOUSE_MODE_FREE,
    MOUSE_MODE_CONFINED, ///< the cursor stays inside the clip rectangle, or else the window
    MOUSE_MODE_WRAP      ///< at one edge of the same it goes over to the other
};

/// Turns the window's mouse messages into events, and manages the system's cursor while the window has the
/// focus. Places count from (0, 0) at the top left of the window to (1, 1) at its bottom right.
///
///     Mouse& mouse = InputContext::Instance()->GetMouse();
///     mouse.SetMode( isMenuOpen ? MOUSE_MODE_FREE : MOUSE_MODE_RELATIVE );
///
/// Cursors may be chosen and registered from any thread; all else belongs to the window's.
class Mouse final : public Controller
{
public:
    explicit Mouse( InputContext& context )
        : m_context( context )
    {
    }

    ControllerId GetControllerId() const override { return { INPUT_DEVICE_MOUSE, 0 }; }

    void SetMode( MouseMode mode );

    MouseMode GetMode() const { return m_mode; }

    /// The factor of all movements.
    void SetSensitivity( float factor ) { m_sensitivity = factor; }

    void SetVisible( bool show );

    bool IsVisible() const { return m_visible; }

    void SetSystemCursor( MouseCursor cursor );

    /// A registered image, or else a cursor file. An empty name shows none and leaves the choice as it is.
    void SetCursorFromFile( UtfStringView name );

    void RegisterCursorImage( UtfStringView name, const CursorImage& image )
    {
        m_cursors.AddImage( name, image );
    }

    /// For the modes that confine and wrap.
    void SetClipRect( const Rect& rectangle );
    void ClearClipRect();

    Math::Vector2 GetPosition() const { return m_position; }

    /// Takes the position and the system's cursor to a place, without an event.
    void SetPosition( Math::Vector2 position );

    /// Of the window's client area, in pixels.
    Math::Vector2 GetWindowSize() const { return m_size; }

    /// False when the message is used up.
    bool HandleWindowMessage(
        Win32::HWND window, unsigned message, Win32::WPARAM wParam, Win32::LPARAM lParam );

private:
    // Mouse.cpp: messages and events
    bool OnMove( Win32::POINT pixel );
    bool TakeEcho( Win32::POINT pixel );
    bool WrapAround();
    void OnResized( int width, int height );
    void OnWindowPlaced( Win32::LPARAM place );
    void SetButton( std::uint32_t code, bool down );

    // MouseCursorControl.cpp: the system's cursor
    void ApplyMode( MouseMode mode );
    void ClipToRect( const Optional<Rect>& rectangle );

    /// Answers the pixel of the window that it was sent to.
    Win32::POINT WarpCursor( Math::Vector2 position );
    void UpdateCursor();
    void PostCursor( Win32::HCURSOR cursor );

    /// Brings a cursor to the window's thread.
    static constexpr unsigned cSetCursorMessage = 1034;

    InputContext& m_context;
    std::atomic<Win32::HWND> m_window = nullptr;
    std::atomic<bool> m_visible = true;
    std::atomic<bool> m_focused = false;
    bool m_hasLeftWindow = false;
    bool m_isWindowMoving = false;
    bool m_isLeaveTracked = false;
    MouseMode m_mode = MOUSE_MODE_FREE;
    float m_sensitivity = 1;
    Math::Vector2 m_size{ 1280, 720 };
    Math::Vector2 m_position;
    Win32::POINT m_centre; ///< where the relative mode holds the cursor
    Optional<Rect> m_clipRect;
    std::bitset<5> m_buttonsDown;
    SmallVector<Win32::POINT, 1> m_pendingWarps; ///< on the screen; the message of each is still to come
    CursorChoice m_cursors;
};

} // namespace Vorl
