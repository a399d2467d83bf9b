#pragma once

#include <SDL_video.h>

#include <platform/win32/Types.h>

namespace Desktop
{

/// Lets the card present into a real window, until it is taken away again.
void OfferSurface( Win32::HWND handle, SDL_Window* window );
void ReleaseSurface( Win32::HWND handle );

} // namespace Desktop
