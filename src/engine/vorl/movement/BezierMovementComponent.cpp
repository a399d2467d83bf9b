#include <vorl/movement/BezierMovementComponent.h>

#include <algorithm>
#include <numeric>

#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/Explain.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/AfterLoading.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

static void MeasureCurves( BezierMovementComponent& movement )
{
    movement.curve_length.clear();
    for ( const TransformBezierCurve& curve : movement.bezier_path.curves )
        movement.curve_length.push_back( curve.GetLength() );
}

static void KeepOnPath( BezierMovementComponent& movement )
{
    const Vector<TransformBezierCurve>& curves = movement.bezier_path.curves;
    const std::uint64_t last = curves.empty() ? 0 : curves.size() - 1;
    if ( movement.current_curve_idx < last )
        return;
    constexpr float cRounding = 1.001f; // another build may have measured a little more
    const float length = curves.empty() ? 0 : curves.back().GetLength();
    if ( movement.current_curve_idx == last && !( movement.current_curve_distance > length * cRounding ) )
        return;
    Assert( Message( "ERROR: the position ", movement.current_curve_distance, " on curve ",
        movement.current_curve_idx, " is beyond the end of a path of ", curves.size(), " curves" ) );
    movement.current_curve_idx = last;
    movement.current_curve_distance = length;
}

/// Carries a distance that is beyond its curve over to those that follow.
static void FindCurve( BezierMovementComponent& movement )
{
    const Vector<TransformBezierCurve>& curves = movement.bezier_path.curves;
    std::uint64_t& index = movement.current_curve_idx;
    float& distance = movement.current_curve_distance;
    for ( ;; )
    {
        // Measured anew, since a game may bend the path at any time.
        const float length = movement.curve_length[index] = curves[index].GetLength();
        if ( distance < length )
            return;
        if ( index + 1 < curves.size() )
        {
            distance -= length;
            ++index;
            continue;
        }
        MeasureCurves( movement );
        const float beyond = std::fmod( distance - length,
            std::accumulate( movement.curve_length.begin(), movement.curve_length.end(), 0.0f ) );
        if ( !movement.looped || std::isnan( beyond ) ) // as it is for a loop of length 0
        {
            distance = length;
            movement.moving = movement.looped;
            return;
        }
        distance = beyond;
        index = 0;
    }
}

void BezierMovementComponent::Advance( Math::Transform& local, float dt )
{
    KeepOnPath( *this );
    if ( bezier_path.curves.empty() )
    {
        moving = looped;
        return;
    }
    if ( curve_length.size() != bezier_path.curves.size() )
        MeasureCurves( *this );
    const float step = std::max( 0.0f, max_speed > 0 ? std::min( speed, max_speed ) : speed ) * dt;
    current_curve_distance = std::max( 0.0f, current_curve_distance + step );
    FindCurve( *this );

    const TransformBezierCurve& curve = bezier_path.curves[current_curve_idx];
    const float length = curve_length[current_curve_idx];
    const bool isAtEnd = !( current_curve_distance < length );
    current_curve_interp = isAtEnd ? 1 : curve.FindParameter( current_curve_distance, current_curve_interp );

    const Math::Transform between = Math::Transform::Blend(
        curve.start_point, curve.end_point, isAtEnd ? 1 : current_curve_distance / length );
    local.position = curve.GetPosition( current_curve_interp );
    local.scale = between.scale;
    if ( !calculate_dir )
        local.orientation = between.orientation;
    else if ( const Math::Vector3 direction = curve.GetDirection( current_curve_interp );
              direction != Math::Vector3() )
        local.SetForward( direction );
}

void BezierMovementComponent::Describe( TypeBuilder<BezierMovementComponent>& type )
{
    Explain( type, "Goes along a path, relative to its parent: a patrol, a lift, a door. The path replaces "
                   "position, orientation and scale of its TransformComponent." );
    using Self = BezierMovementComponent;
    type.Field( "current_curve_idx", &Self::current_curve_idx ).Attribute<StateAttribute>();
    type.Field( "current_curve_interp", &Self::current_curve_interp ).Attribute<StateAttribute>();
    type.Field( "current_curve_distance", &Self::current_curve_distance ).Attribute<StateAttribute>();
    type.Field( "curve_length", &Self::curve_length ).Attribute<StateAttribute>();
    type.Field( "bezier_path", &Self::bezier_path );
    type.Field( "moving", &Self::moving )
        .Attribute<DescriptionAttribute>( "1 starts it at once; otherwise the game does" );
    type.Field( "looped", &Self::looped )
        .Attribute<DescriptionAttribute>(
            "after the last curve it begins the first again: let that start where the last one ends" );
    type.Field( "calculate_dir", &Self::calculate_dir )
        .Attribute<DescriptionAttribute>( "looks where it goes, in place of the orientations on the path" );
    type.Field( "speed", &Self::speed ).Attribute<DescriptionAttribute>( "metres a second" );
    type.Field( "max_speed", &Self::max_speed ).Attribute<DescriptionAttribute>( "no limit unless above 0" );
    type.Field( "start_speed", &Self::start_speed ).Attribute<StateAttribute>();
    type.Serializer<&SerializeFieldsAndThen<Self, &KeepOnPath>>();
}

static const bool s_filed = FileComponents<BezierMovementComponent>();

} // namespace Vorl
