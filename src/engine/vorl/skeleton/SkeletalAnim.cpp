#include <vorl/skeleton/SkeletalAnim.h>

#include <vorl/report/Report.h>

namespace Vorl
{

SkeletalAnim::Sample SkeletalAnim::FindKeyFrames( float time ) const
{
    time = std::clamp( time, 0.0f, m_length );
    const auto it = std::upper_bound( m_keyFrames.begin(), m_keyFrames.end(), time,
        []( float t, const AnimKeyFrame& keyFrame ) { return t < keyFrame.m_time; } );
    VORL_ASSERT( it != m_keyFrames.begin() );
    const AnimKeyFrame& previous = it != m_keyFrames.begin() ? *( it - 1 ) : m_keyFrames[0];
    if ( it == m_keyFrames.begin() || it == m_keyFrames.end() )
        return { 0, &previous.m_pose, &previous.m_pose };
    const float weight = ( time - previous.m_time ) / ( it->m_time - previous.m_time );
    VORL_ASSERT( weight >= 0.0f && weight <= 1.0f );
    return { weight, &previous.m_pose, &it->m_pose };
}

} // namespace Vorl
