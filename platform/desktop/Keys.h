#pragma once

#include <SDL_keyboard.h>

namespace Desktop
{

/// The virtual key, or 0. Letters and marks go by what the layout types, all else by the key's place.
unsigned GetVirtualKey( const SDL_Keysym& key );

} // namespace Desktop
