#pragma once

#include <contrib/ogre/material/PassRecord.h>
#include <contrib/ogre/material/script/PropertyTable.h>

/// The properties that a pass has, and that a material gives to all its passes.
namespace Vorl
{

inline constexpr PropertyForm cSurfaceColour{ ScriptError::NumberExpected, 4,
    "%w must have at most 4 arguments", "%w requires 3 or 4 colour arguments" };
inline constexpr PropertyForm cSurfaceNumber = OneNumber( "%w requires 1 value argument" );

inline constexpr const char* cForPrograms = "for programs, as `surface_...`";

/// Null when it is none of them.
const PropertyRow<PassSurface>* FindSurfaceRow( const ScriptNode& property );

} // namespace Vorl
