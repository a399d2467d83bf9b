#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

#include <vorl/base/IdString.h>
#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>
#include <vorl/math/Transform.h>

namespace Vorl
{

/// A pose at a time of an animation.
struct AnimKeyFrame
{
    float m_time; ///< in seconds
    Vector<Math::Transform> m_pose;
};

/// Something that happens at a time of an animation, such as a step.
struct AnimEvent
{
    float m_time;
    UtfString m_name;
};

struct AnimEventTrack
{
    UtfString m_name;
    Vector<AnimEvent> m_events;
};

/// An animation of a skeleton: its poses over time, and the events on the way.
class SkeletalAnim
{
public:
    /// The key frames are ordered by time, and the first stands at 0.
    SkeletalAnim(
        IdString name, float length, Vector<AnimKeyFrame> keyFrames, Vector<AnimEventTrack> eventTracks = {} )
        : m_name( name )
        , m_length( length )
        , m_keyFrames( std::move( keyFrames ) )
        , m_eventTracks( std::move( eventTracks ) )
    {
    }

    IdString GetName() const { return m_name; }

    float GetLength() const { return m_length; }

    const Vector<AnimKeyFrame>& GetKeyFrames() const { return m_keyFrames; }

    const Vector<AnimEventTrack>& GetEventTracks() const { return m_eventTracks; }

    /// Two neighbouring poses, and how far the time has gone from the one to the other.
    struct Sample
    {
        float weight;
        const Vector<Math::Transform>* previous;
        const Vector<Math::Transform>* next;
    };

    /// The poses around a time, which is held within the animation.
    Sample FindKeyFrames( float time ) const;

    /// Calls the function with ( const AnimEventTrack&, const AnimEvent& ) for what happens after one time and
    /// up to another. Times go on past the end of the animation, which then begins again.
    template<class Function>
    void FireEvents( float from, float to, Function&& function ) const;

private:
    IdString m_name;
    float m_length;
    Vector<AnimKeyFrame> m_keyFrames;
    Vector<AnimEventTrack> m_eventTracks;
};

template<class Function>
void SkeletalAnim::FireEvents( float from, float to, Function&& function ) const
{
    constexpr float cTolerance = std::numeric_limits<float>::epsilon();
    const auto fire = [&]( float first, float last )
    {
        for ( const AnimEventTrack& track : m_eventTracks )
            for ( const AnimEvent& event : track.m_events )
                if ( first < std::min( event.m_time + cTolerance, last ) &&
                     std::max( event.m_time - cTolerance, first ) <= last )
                    function( track, event );
    };
    const float first = std::fmod( from, m_length );
    const float last = std::fmod( to, m_length );
    if ( last >= first )
        return fire( first, last );
    fire( first, m_length );
    fire( 0, last );
}

} // namespace Vorl
