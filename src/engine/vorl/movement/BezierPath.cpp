#include <vorl/movement/BezierPath.h>

#include <algorithm>

#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/Explain.h>

namespace Vorl
{

namespace
{

using Math::Vector3;

/// The derivative of a curve, as a polynomial.
class Velocity
{
public:
    explicit Velocity( const TransformBezierCurve& curve )
    {
        const Vector3 chord = curve.end_point.position - curve.start_point.position;
        const Vector3 first = curve.start_handle * 3;
        const Vector3 middle = ( chord + curve.end_handle - curve.start_handle ) * 3;
        m_constant = first;
        m_linear = ( middle - first ) * 2;
        m_square = first - middle * 2 - curve.end_handle * 3;
    }

    Vector3 At( float t ) const { return m_constant + ( m_linear + m_square * t ) * t; }

    /// The way up to a parameter, by Gauss's rule of three points on each of some pieces.
    float Integrate( float t ) const
    {
        constexpr int cPieces = 8;
        constexpr float cSideOffset = 0.38729833f;
        const float width = t / cPieces;
        float sum = 0;
        for ( int piece = 0; piece < cPieces; ++piece )
        {
            const auto speed = [&]( float offset )
            { return At( ( float( piece ) + 0.5f + offset ) * width ).Length(); };
            sum += 8 * speed( 0 ) + 5 * ( speed( -cSideOffset ) + speed( cSideOffset ) );
        }
        return sum * width / 18;
    }

private:
    Vector3 m_constant;
    Vector3 m_linear;
    Vector3 m_square;
};

} // namespace

Vector3 TransformBezierCurve::GetPosition( float t ) const
{
    const float u = 1 - t;
    const Vector3& start = start_point.position;
    const Vector3& end = end_point.position;
    return start * ( u * u * u ) + ( start + start_handle ) * ( 3 * u * u * t ) +
           ( end + end_handle ) * ( 3 * u * t * t ) + end * ( t * t * t );
}

Vector3 TransformBezierCurve::GetDirection( float t ) const
{
    // At an end without a handle the curve stands still: its direction shows just inside.
    constexpr float cInside = 0.001f;
    const Vector3 velocity = Velocity( *this ).At( std::clamp( t, cInside, 1 - cInside ) );
    return velocity.Length() > Math::cLengthEpsilon ? velocity.Normalized() : Vector3();
}

float TransformBezierCurve::GetLength( float t ) const
{
    return Velocity( *this ).Integrate( t );
}

float TransformBezierCurve::FindParameter( float distance, float guess ) const
{
    if ( !( distance > 0 ) )
        return 0;
    // Newton's method, and halving where that would leave what is known.
    constexpr int cMostSteps = 24;
    const Velocity velocity( *this );
    const float tolerance = distance * 1e-6f;
    float low = 0;
    float high = 1;
    float t = guess > low && guess < high ? guess : 0.5f;
    for ( int step = 0; step < cMostSteps; ++step )
    {
        const float excess = velocity.Integrate( t ) - distance;
        if ( std::abs( excess ) <= tolerance )
            break;
        ( excess < 0 ? low : high ) = t;
        const float next = t - excess / velocity.At( t ).Length();
        t = next > low && next < high ? next : ( low + high ) / 2;
    }
    return t;
}

void TransformBezierCurve::Describe( TypeBuilder<TransformBezierCurve>& type )
{
    Explain( type, "From one place to another. With both handles 0 it is straight." );
    type.Field( "start_point", &TransformBezierCurve::start_point );
    type.Field( "start_handle", &TransformBezierCurve::start_handle )
        .Attribute<DescriptionAttribute>( "from the start point, where the curve heads for" );
    type.Field( "end_point", &TransformBezierCurve::end_point );
    type.Field( "end_handle", &TransformBezierCurve::end_handle )
        .Attribute<DescriptionAttribute>( "from the end point, where the curve comes from" );
}

void TransformBezierPath::Describe( TypeBuilder<TransformBezierPath>& type )
{
    type.Field( "curves", &TransformBezierPath::curves );
}

static const bool s_filed = FileTypes<TransformBezierCurve, TransformBezierPath>();

} // namespace Vorl
