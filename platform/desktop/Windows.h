#pragma once

#include <map>

#include <SDL_events.h>
#include <SDL_video.h>

#include <platform/win32/Host.h>

namespace Desktop
{

/// The real windows of those in memory.
class Windows
{
public:
    ~Windows();

    /// Makes, changes and closes them as the program has done with its own.
    void Follow();

    /// Tells the program what the user has done with one.
    void Handle( const SDL_WindowEvent& event );

    /// Null when there is none.
    SDL_Window* Find( Win32::HWND window ) const;
    Win32::HWND Find( Uint32 id ) const;

    bool AreThere() const { return !m_shown.empty(); }

private:
    struct Shown
    {
        SDL_Window* window = nullptr;
        Win32::Host::Window state; ///< as both sides last had it
    };

    void Make( Win32::HWND handle, const Win32::Host::Window& state );
    void Change( Shown& shown, const Win32::Host::Window& state );
    void Destroy( Win32::HWND handle, SDL_Window* window );
    void TakePlace( Win32::HWND handle, Shown& shown );

    std::map<Win32::HWND, Shown> m_shown;
};

} // namespace Desktop
