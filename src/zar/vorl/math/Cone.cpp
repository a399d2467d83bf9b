#include <vorl/math/Cone.h>

#include <algorithm>
#include <numbers>

#include <vorl/report/Report.h>

namespace Vorl::Math
{

Cone::Cone( const Vector3& from, const Vector3& along, Radian angle )
    : apex( from )
    , axis( along )
    , halfAngle( angle.radian * 0.5f )
{
    if ( !( halfAngle.radian > 0 ) )
        Assert( "m_halfAngle.ValueInRadians( ) > 0" );
    if ( !( halfAngle.radian < std::numbers::pi_v<float> / 2 ) )
        Assert( "m_halfAngle.ValueInRadians( ) < M_PI_2" );
}

Aabb Cone::GetBounds() const
{
    const Vector3 direction = axis.Normalized();
    const float radius = std::tan( halfAngle.radian ) * axis.Length();
    // The base reaches the farther along an axis the less the cone points there.
    const auto reach = [radius]( float component )
    { return radius * std::sqrt( std::max( 1 - component * component, 0.0f ) ); };
    Aabb bounds{ apex + axis, { reach( direction.x ), reach( direction.y ), reach( direction.z ) } };
    bounds.Merge( apex );
    return bounds;
}

} // namespace Vorl::Math
