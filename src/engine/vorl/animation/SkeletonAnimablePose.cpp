#include <vorl/animation/SkeletonAnimablePose.h>

#include <vorl/report/Report.h>

namespace Vorl
{

void SkeletonAnimablePose::Clear()
{
    markerEvents.clear();
    transforms.clear();
    phase = 0;
}

void SkeletonAnimablePose::Blend(
    const SkeletonAnimablePose& from, const SkeletonAnimablePose& to, float weight )
{
    if ( from.transforms.empty() || to.transforms.empty() )
        transforms = ( from.transforms.empty() ? to : from ).transforms;
    else
        BlendTransforms( transforms, from.transforms, to.transforms, weight );
    const SkeletonAnimablePose& nearer = weight >= 0.5f ? to : from;
    markerEvents = nearer.markerEvents;
    phase = nearer.phase;
}

void SkeletonAnimablePose::Add( const SkeletonAnimablePose& other )
{
    transforms.resize( std::max( transforms.size(), other.transforms.size() ) );
    for ( std::size_t i = 0; i < other.transforms.size(); ++i )
        transforms[i] = Math::Transform::Combine( transforms[i], other.transforms[i] );
    markerEvents.insert( markerEvents.end(), other.markerEvents.begin(), other.markerEvents.end() );
    phase = other.phase;
}

static thread_local std::vector<std::unique_ptr<SkeletonAnimablePose>> s_freePoses;

PoseHandle::PoseHandle()
{
    if ( s_freePoses.empty() )
        s_freePoses.push_back( std::make_unique<SkeletonAnimablePose>() );
    m_pose = std::move( s_freePoses.back() );
    s_freePoses.pop_back();
    m_pose->Clear();
}

PoseHandle::PoseHandle( const PoseHandle& )
    : PoseHandle()
{
    VORL_ASSERT( false );
}

PoseHandle::~PoseHandle()
{
    if ( m_pose )
        s_freePoses.push_back( std::move( m_pose ) );
}

} // namespace Vorl
