#pragma once

#include <gmock/gmock.h>

#include <support/ReportRecorder.h>
#include <support/Unfold.h>
#include <vorl/animation/AnimationRuntimeGraph.h>
#include <vorl/data/Database.h>

namespace Vorl
{

/// A node of a blend tree, with those that feed it.
struct Wired
{
    std::string type; ///< without "Animation" and "Node"
    std::string fields = {};
    std::vector<Wired> inputs = {};
};

Wired Number( float value );

// The texts of the pieces of a graph. Types are named as in Wired.
std::string Node( const std::string& type, const std::string& name, const std::string& fields = {} );
std::string Motion( const std::string& name, const std::string& animation, const std::string& fields = {} );
std::string Tree( const Wired& end );
std::string Way( int from, int to, const std::string& fields = {} );
std::string When( const std::string& parameter ); ///< the condition that it is 1
std::string States( const std::string& nodes, const std::string& ways = {} );
std::string Layer( const std::string& name, const std::string& fields );

/// Runs graphs on a "root" with a "left" and a "right" below it. The animation "ramp" moves the root from x = 0 to
/// 1 in a second, past the markers "a" at 0.25 and "b" at 0.75; "five" and "nine" are single poses that hold
/// it there, and "lift" holds the left bone at y = 2.
struct GraphTest
    : testing::Test
    , AnimationGraphListener
{
    GraphTest();

    /// False when the text is refused.
    bool Start( const std::string& layers, const std::string& declarations = {} );

    bool StartStates( const std::string& nodes, const std::string& ways = {} )
    {
        return Start( Layer( "base", States( nodes, ways ) ) );
    }

    /// Goes on in a new running graph, from where this one stands.
    void Resume( const AnimationGraphInstanceDesc& start );

    /// The root's x afterwards.
    float Run( int frames, float seconds = 0.125f );

    /// The path and the current state of the layer "base", joined by '/'.
    std::string GetPath() const;

    void OnMarker( const AnimationRuntimeGraph&, UtfStringView, const MarkerEvent& marker ) override
    {
        markers += marker.markerName.View();
    }

    ReportRecorder reports;
    Database values;
    std::string markers;
    SharedPtr<Skeleton> skeleton;
    SharedPtr<AnimationGraph> graph;
    UniquePtr<AnimationRuntimeGraph> running;
};

} // namespace Vorl
