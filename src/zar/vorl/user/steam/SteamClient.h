#pragma once

#include <platform/steam/Client.h>

namespace Vorl
{

/// Whether a person's name has arrived or changed.
inline bool TellsOfName( const Steam::PersonaStateChange_t& change )
{
    return change.changes & ( change.cNameChanged | change.cNameFirstSet );
}

/// Shows the page whose link is a fixed text and a number, if the overlay is enabled.
void ShowOverlayPage( const char* prefix, std::uint64_t number );

} // namespace Vorl
