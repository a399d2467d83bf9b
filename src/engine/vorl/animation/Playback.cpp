#include <vorl/animation/Playback.h>

#include <vorl/animation/AnimationRuntimeLayer.h>

namespace Vorl
{

/// How often the markers of a short animation count that is played several times within a frame.
static constexpr float cMaxLoops = 100;

void Playback::Play(
    float& position, float step, AnimationRuntimeState& state, SkeletonAnimablePose& pose ) const
{
    if ( !std::isfinite( step ) )
    {
        state.node->ReportFault( "the speed is not a number" );
        step = 0;
    }
    const float first = std::clamp( start, 0.0f, animation.GetLength() );
    const float length = std::min( end, animation.GetLength() ) - first;
    const auto passMarkers = [&]( float from, float to, bool withFrom )
    {
        for ( const AnimEventTrack& track : animation.GetEventTracks() )
            for ( const AnimEvent& marker : track.m_events )
                if ( const float at = marker.m_time - first;
                     at == from ? withFrom : at >= std::min( from, to ) && at <= std::max( from, to ) )
                    pose.markerEvents.push_back( { track.m_name, marker.m_name, state.node->GetName() } );
    };
    if ( !( length > 0 ) )
        state.isCompleted |= !isLooped;
    else if ( step != 0 )
    {
        const float opening = step > 0 ? 0 : length;
        const float closing = length - opening;
        const bool isFirst = !( position >= 0 );
        const float from = isFirst ? opening : std::min( position, length );
        const float to = from + step;
        const bool isOver = step > 0 ? to >= length : to <= 0;
        position = isOver ? closing : to;
        passMarkers( from, position, isFirst );
        if ( isOver && isLooped )
        {
            const float rest = std::fmod( to - closing, length );
            const float loops = std::min( std::abs( to - closing - rest ) / length, cMaxLoops );
            for ( int i = 0; i < std::lround( loops ); ++i )
                passMarkers( opening, closing, true );
            position = opening + rest;
            passMarkers( opening, position, true );
        }
        state.isCompleted |= isOver && !isLooped;
    }
    // A speed below 0 leaves its sign on a step of no time.
    const float unmoved = std::signbit( step ) ? length : 0;
    const float played = length > 0 ? std::min( position >= 0 ? position : unmoved, length ) : 0;
    SampleAnimation( pose.transforms, animation, first + played, shape );
    pose.transforms.resize( state.layer->GetSkeleton().GetBoneCount() );
    pose.phase = length > 0 ? played / length : 0;
    if ( isMirrored )
        MirrorPose( pose.transforms, state.layer->GetSkeleton() );
}

} // namespace Vorl
