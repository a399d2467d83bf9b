#include <vorl/spline/HighLevelLinear2DSpline.h>

#include <algorithm>
#include <cmath>

#include <vorl/reflection/ContainerTypes.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

void HighLevelLinear2DSpline::SetPoints( ArrayView<const Math::Vector2> points )
{
    if ( points.empty() )
        return;
    m_entries.clear();
    m_entries.reserve( points.size() );
    m_start = points[0].x;
    m_length = 0;
    for ( const Math::Vector2& point : points )
    {
        if ( !m_entries.empty() )
            m_length += std::abs( point.x - m_entries.back().point.x );
        m_entries.push_back( { point, m_length } );
    }
    if ( m_length > 0 )
        for ( Entry& entry : m_entries )
            entry.t /= m_length;
}

Optional<Math::Vector2> HighLevelLinear2DSpline::Evaluate( float x ) const
{
    if ( m_entries.empty() )
        return {};
    if ( !( x > m_start ) )
        return m_entries[0].point;
    if ( m_length == 0 )
        return {};
    const float t = ( x - m_start ) / m_length;
    const auto next = std::ranges::lower_bound( m_entries, t, {}, &Entry::t );
    if ( next == m_entries.end() )
        return {};
    if ( next == m_entries.begin() ) // x is so near the start that t is 0
        return next->point;
    const Entry& previous = next[-1];
    return previous.point +
           ( next->point - previous.point ) * ( ( t - previous.t ) / ( next->t - previous.t ) );
}

Vector<Math::Vector2> HighLevelLinear2DSpline::GetPoints() const
{
    Vector<Math::Vector2> points;
    points.reserve( m_entries.size() );
    for ( const Entry& entry : m_entries )
        points.push_back( entry.point );
    return points;
}

static bool SerializePoints( SerializationArchive& archive, HighLevelLinear2DSpline& spline )
{
    Vector<Math::Vector2> points;
    if ( !archive.IsLoading() )
        points = spline.GetPoints();
    archive.Serialize( "points", points );
    if ( archive.IsLoading() )
        spline.SetPoints( points );
    return true;
}

void HighLevelLinear2DSpline::Describe( TypeBuilder<HighLevelLinear2DSpline>& type )
{
    type.Base<HighLevel2DSpline>();
    type.Serializer<&SerializePoints>();
}

static const bool s_filed = FileTypes<HighLevel2DSpline, HighLevelLinear2DSpline, HighLevel2DSplineDef>();

} // namespace Vorl
