#include <vorl/math/Frustum.h>

#include <stdexcept>

#include <vorl/report/Report.h>

namespace Vorl::Math
{

Plane& Frustum::GetPlane( unsigned idx )
{
    VORL_ASSERT( idx < PLANE_COUNT );
    if ( idx >= PLANE_COUNT )
        throw std::out_of_range( "Frustum::GetPlane" );
    return planes[idx];
}

} // namespace Vorl::Math
