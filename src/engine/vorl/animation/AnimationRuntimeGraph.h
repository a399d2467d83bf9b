#pragma once

#include <random>

#include <vorl/animation/AnimationRuntimeLayer.h>
#include <vorl/base/ListenerList.h>

namespace Vorl
{

class Database;

/// Hears what happens in a running graph, on the thread that updates it.
class AnimationGraphListener
{
public:
    virtual ~AnimationGraphListener() = default;

    virtual void OnStateTransition(
        const AnimationRuntimeGraph&, UtfStringView /*layer*/, UtfStringView /*from*/, UtfStringView /*to*/ )
    {
    }

    virtual void OnTerminalExit(
        const AnimationRuntimeGraph&, UtfStringView /*layer*/, UtfStringView /*exitNode*/ )
    {
    }

    virtual void OnMarker( const AnimationRuntimeGraph&, UtfStringView /*layer*/, const MarkerEvent& ) {}

    virtual void OnProgress(
        const AnimationRuntimeGraph&, UtfStringView /*layer*/, UtfStringView /*state*/, float /*phase*/ )
    {
    }
};

/// A graph as it runs for one entity, on one thread at a time.
///
///     AnimationRuntimeGraph running( graph, skeleton );
///     running.parameters = &database;
///     running.Update( seconds );
///     ComputeModelPose( model, *skeleton, running.GetPose() );
class AnimationRuntimeGraph
{
public:
    const Database* parameters = nullptr;
    ListenerList<AnimationGraphListener> listeners;
    std::minstd_rand random;

    /// `owner` is for listeners, and seeds the choice among transitions. It goes on from `start` where that fits.
    AnimationRuntimeGraph( SharedPtr<const AnimationGraph> graph, SharedPtr<const Skeleton> skeleton,
        std::uint32_t owner = 0, const AnimationGraphInstanceDesc& start = {} );
    AnimationRuntimeGraph( const AnimationRuntimeGraph& ) = delete;

    void Update( float seconds );

    /// Relative to the neutral pose. During an update it is what the layers so far gave.
    const BoneTransforms& GetPose() const { return m_pose; }

    /// Where it stands, without the blends under way.
    AnimationGraphInstanceDesc Capture() const;

    const AnimationRuntimeLayer* FindLayer( UtfStringView name ) const;

    const SharedPtr<const AnimationGraph>& GetDefinition() const { return m_graph; }

    const SharedPtr<const Skeleton>& GetSkeleton() const { return m_skeleton; }

    std::uint32_t GetOwner() const { return m_owner; }

    void Notify( auto hear, const auto&... arguments ) const { listeners.Call( hear, *this, arguments... ); }

private:
    SharedPtr<const AnimationGraph> m_graph;
    SharedPtr<const Skeleton> m_skeleton;
    std::uint32_t m_owner;
    Vector<UniquePtr<AnimationRuntimeLayer>> m_layers;
    BoneTransforms m_pose;
};

} // namespace Vorl
