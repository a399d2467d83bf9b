#include <vorl/sound/detail/DistanceCurve.h>

#include <algorithm>
#include <cmath>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

constexpr float cMinGain = 0.02f;

/// Where the points between full gain and silence lie.
constexpr float cInnerPoints[] = { 0.05f, 0.13f, 0.33f, 0.9f };

} // namespace

bool DistanceCurve::IsValid( float referenceDistance, float rolloffFactor, float maxDistance )
{
    return referenceDistance > 0 && referenceDistance <= maxDistance && rolloffFactor > 0 &&
           referenceDistance < ComputeReach( referenceDistance, rolloffFactor );
}

float DistanceCurve::ComputeReach( float referenceDistance, float rolloffFactor )
{
    return ComputeMinGainDistance( referenceDistance, rolloffFactor, cMinGain );
}

float DistanceCurve::ComputeMinGainDistance( float referenceDistance, float rolloffFactor, float minGain )
{
    return referenceDistance * ( rolloffFactor * minGain + 1 ) / ( minGain * ( rolloffFactor + 1 ) );
}

float DistanceCurve::ComputeGain(
    float referenceDistance, float rolloffFactor, float maxDistance, float distance )
{
    if ( distance <= referenceDistance )
        return 1;
    if ( distance >= maxDistance )
        return 0;
    return std::clamp(
        referenceDistance / ( ( distance - referenceDistance ) * rolloffFactor + referenceDistance ), 0.0f,
        1.0f );
}

DistanceCurveXAudio2::DistanceCurveXAudio2( float referenceDistance, float rolloffFactor, float maxDistance )
    : m_curvePoints{ { { 0, 1 }, { referenceDistance, 1 } } }
{
    const float last = std::min( maxDistance, ComputeReach( referenceDistance, rolloffFactor ) );
    Point* point = &m_curvePoints[2];
    for ( const float share : cInnerPoints )
    {
        const float distance = referenceDistance + share * ( last - referenceDistance );
        *point++ = { distance, ComputeGain( referenceDistance, rolloffFactor, maxDistance, distance ) };
    }
    *point = { last, 0 };
}

float DistanceCurveXAudio2::Evaluate( float distance ) const
{
    for ( std::size_t i = 1; i < m_curvePoints.size(); ++i )
    {
        const Point& near = m_curvePoints[i - 1];
        const Point& far = m_curvePoints[i];
        if ( near.distance <= distance && distance < far.distance )
            return std::lerp(
                near.gain, far.gain, ( distance - near.distance ) / ( far.distance - near.distance ) );
    }
    return 0;
}

std::int16_t DistanceCurveFactory::GetCurveId( float referenceDistance, float rolloffFactor )
{
    for ( std::size_t id = 0; id < m_curves.size(); ++id )
        if ( m_curves[id].referenceDistance == referenceDistance &&
             m_curves[id].rolloffFactor == rolloffFactor )
            return std::int16_t( id );

    UniquePtr<DistanceCurve> curve = CreateCurve( referenceDistance, rolloffFactor );
    if ( !curve || m_curves.size() > INT16_MAX )
    {
        Assert( Message( "Error: no distance curve for reference distance ", referenceDistance,
            " and roll-off factor ", rolloffFactor ) );
        return cNoCurve;
    }
    m_curves.push_back( { referenceDistance, rolloffFactor, std::move( curve ) } );
    return std::int16_t( m_curves.size() - 1 );
}

const DistanceCurve* DistanceCurveFactory::GetCurve( std::int16_t id ) const
{
    if ( id == cNoCurve )
        return nullptr;
    if ( std::size_t( id ) >= m_curves.size() )
        VORL_ABORT( "!\"Invalid volume curve id!\"" );
    return m_curves[id].curve.get();
}

UniquePtr<DistanceCurve> DistanceCurveFactoryXAudio2::CreateCurve(
    float referenceDistance, float rolloffFactor ) const
{
    VORL_ASSERT( m_maxDistance != 1.0f );
    if ( !DistanceCurve::IsValid( referenceDistance, rolloffFactor, m_maxDistance ) )
        return nullptr;
    return MakeUnique<DistanceCurveXAudio2>( referenceDistance, rolloffFactor, m_maxDistance );
}

} // namespace Vorl
