#include <vorl/math/Frustum.h>

#include <stdexcept>

#include <vorl/report/Report.h>

namespace Vorl::Math
{

Plane& Frustum::GetPlane( unsigned idx )
{
    if ( idx >= PLANE_COUNT )
    {
        Assert( "idx < PLANE_COUNT" );
        throw std::out_of_range( "a frustum has six planes" );
    }
    return planes[idx];
}

} // namespace Vorl::Math
