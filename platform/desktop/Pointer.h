#pragma once

#include <map>

#include <SDL_events.h>
#include <SDL_mouse.h>

#include <platform/desktop/Windows.h>

namespace Desktop
{

/// The real mouse and its cursor.
class Pointer
{
public:
    explicit Pointer( const Windows& windows )
        : m_windows( windows )
    {
    }

    ~Pointer();

    /// Shows the program's cursor, and keeps and places it as the program wants.
    void Follow();

    /// SDL does not hear of a button that is let go over another window, and swallows its next press.
    void FindLostReleases();
    void FindLostPresses();

    void OnMotion( const SDL_MouseMotionEvent& event );
    void OnButton( const SDL_MouseButtonEvent& event );
    void OnWheel( const SDL_MouseWheelEvent& event );

private:
    SDL_Cursor* GetCursor( Win32::HCURSOR cursor );
    void PressLost( Uint32 buttons );
    void Confine( Win32::HWND window, const std::optional<Win32::RECT>& clip );

    const Windows& m_windows;
    std::map<Win32::HCURSOR, SDL_Cursor*> m_cursors;
    Win32::HCURSOR m_cursor = nullptr;
    Win32::HWND m_capture = nullptr;
    std::optional<Win32::RECT> m_clip;
    Win32::POINT m_place;  ///< as both sides last had it
    bool m_isHeld = false; ///< only its movements count
    Uint32 m_lost = 0;     ///< buttons whose next press SDL swallows
    bool m_missed = false; ///< the last press was not told: the next is no double click
    float m_wheelRest = 0;
};

} // namespace Desktop
