#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/event/EntityEventBase.h>

namespace Vorl
{

/// A track has passed one of its markers.
struct AnimationMarkerReached : EntityEventBase
{
    UtfString layerName;
    UtfString stateName;
    UtfString trackName;
    UtfString markerName;

    static void ListMembers( auto& add )
    {
        add( "GetEntity", &AnimationMarkerReached::entity );
        add( "GetLayerName", &AnimationMarkerReached::layerName );
        add( "GetStateName", &AnimationMarkerReached::stateName );
        add( "GetTrackName", &AnimationMarkerReached::trackName );
        add( "GetMarkerName", &AnimationMarkerReached::markerName );
    }
};

/// An animation has gone from one state to another.
struct AnimationStateChangedEvent : EntityEventBase
{
    UtfString oldStateName;
    UtfString newStateName;

    static void ListMembers( auto& add )
    {
        add( "GetEntity", &AnimationStateChangedEvent::entity );
        add( "GetOldStateName", &AnimationStateChangedEvent::oldStateName );
        add( "GetNewStateName", &AnimationStateChangedEvent::newStateName );
    }
};

/// How far the state of a layer has got.
struct AnimationStateProgressEvent : EntityEventBase
{
    UtfString layerName;
    UtfString stateName;
    float progress = 0;

    static void ListMembers( auto& add )
    {
        add( "GetEntity", &AnimationStateProgressEvent::entity );
        add( "GetLayerName", &AnimationStateProgressEvent::layerName );
        add( "GetStateName", &AnimationStateProgressEvent::stateName );
        add( "GetProgress", &AnimationStateProgressEvent::progress );
    }
};

} // namespace Vorl
