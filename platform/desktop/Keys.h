#pragma once

#include <map>

#include <SDL_events.h>

namespace Desktop
{

/// Presses and releases virtual keys as their user does with the real ones.
class Keys
{
public:
    void OnKey( const SDL_KeyboardEvent& event );

private:
    /// What each held key was at its press: the layout may change before its release.
    std::map<SDL_Scancode, unsigned> m_held;
};

} // namespace Desktop
