#include <contrib/ogre/material/script/SurfaceRows.h>

namespace Vorl
{

namespace
{

constexpr PropertyRow<PassSurface> cRows[] = {
    { "outline", cSurfaceColour, Assign<&PassSurface::outline>(), cForPrograms },
    { "dissolve", cSurfaceColour, Assign<&PassSurface::dissolve>(), cForPrograms },
    { "subsurface", cSurfaceColour, Assign<&PassSurface::subsurface>(), cForPrograms },
    { "shadow_occlusion", cSurfaceNumber, Assign<&PassSurface::shadowOcclusion>(), cForPrograms },
    { "glow", cSurfaceNumber, Assign<&PassSurface::glow>(), cForPrograms },
    { "alpha", cSurfaceNumber, Assign<&PassSurface::alpha>(), cForPrograms },
    { "deform",
        { ScriptError::NumberExpected, 2, "%w must have at most 2 argument", "%w requires 2 value argument" },
        []( PassSurface& surface, float x, float y ) {
            surface.deform = { x, y };
        },
        cForPrograms, "2 numbers" },
};

} // namespace

const PropertyRow<PassSurface>* FindSurfaceRow( const ScriptNode& property )
{
    return property.isBlock ? nullptr : FindRow( cRows, property );
}

std::vector<PropertyNote> GetSurfaceNotes()
{
    return GetNotes( cRows );
}

} // namespace Vorl
