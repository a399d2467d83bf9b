#pragma once

#include <vorl/base/SmallVector.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/skeleton/SkeletonUtils.h>

namespace Vorl
{

class AnimationRuntimeLayer;

/// A marker that was passed while a pose was made.
struct MarkerEvent
{
    using Layers = SmallVector<const AnimationRuntimeLayer*, 4>;

    UtfString trackName;
    UtfString markerName;
    UtfString stateName;
    bool isEmitted = false; ///< by the layer from which the pose was taken over
    /// The layers that have shown it, once another takes it over. Its copies share them, as it can come round again.
    SharedPtr<Layers> shownBy;
};

using MarkerEvents = SmallVector<MarkerEvent, 2>;

/// What flows along the pose wires of a blend tree. The transforms are relative to the neutral pose.
struct SkeletonAnimablePose
{
    MarkerEvents markerEvents;
    BoneTransforms transforms;
    float phase = 0; ///< from 0 to 1, of the animation last sampled

    void Clear();

    /// Either may be this pose. One without bones gives way; markers and phase come from the nearer one.
    void Blend( const SkeletonAnimablePose& from, const SkeletonAnimablePose& to, float weight );

    /// Composes another onto this one, bone by bone, and takes its markers and its phase.
    void Add( const SkeletonAnimablePose& other );
};

/// Owns a pose of the calling thread's pool. Poses are handed on: a copy is reported, and is an empty pose.
class PoseHandle
{
public:
    PoseHandle();
    PoseHandle( const PoseHandle& );
    PoseHandle( PoseHandle&& ) noexcept = default;
    ~PoseHandle();

    PoseHandle& operator=( PoseHandle other ) noexcept
    {
        m_pose.swap( other.m_pose );
        return *this;
    }

    SkeletonAnimablePose& operator*() const { return *m_pose; }

    SkeletonAnimablePose* operator->() const { return m_pose.get(); }

private:
    std::unique_ptr<SkeletonAnimablePose> m_pose;
};

} // namespace Vorl
