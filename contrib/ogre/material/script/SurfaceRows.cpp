#include <contrib/ogre/material/script/SurfaceRows.h>

namespace Vorl
{

namespace
{

constexpr PropertyRow<PassSurface> cRows[] = {
    { "outline", cSurfaceColour, Assign<&PassSurface::outline>() },
    { "dissolve", cSurfaceColour, Assign<&PassSurface::dissolve>() },
    { "subsurface", cSurfaceColour, Assign<&PassSurface::subsurface>() },
    { "shadow_occlusion", cSurfaceNumber, Assign<&PassSurface::shadowOcclusion>() },
    { "glow", cSurfaceNumber, Assign<&PassSurface::glow>() },
    { "alpha", cSurfaceNumber, Assign<&PassSurface::alpha>() },
    { "deform",
        { ScriptError::NumberExpected, 2, "%w must have at most 2 argument", "%w requires 2 value argument" },
        []( PassSurface& surface, float x, float y ) {
            surface.deform = { x, y };
        } },
};

} // namespace

const PropertyRow<PassSurface>* FindSurfaceRow( const ScriptNode& property )
{
    return property.isBlock ? nullptr : FindRow( cRows, property );
}

} // namespace Vorl
