#pragma once

#include <chrono>

#include <vorl/base/SmallVector.h>
#include <vorl/base/Variant.h>
#include <vorl/math/Sphere.h>
#include <vorl/math/Transform.h>
#include <vorl/particle/Particle.h>
#include <vorl/particle/ParticleSubRenderable.h>

namespace Vorl
{

class GraphicsScene;
struct FrameBlendInfo;
struct ParticleTimingEntry;

/// One effect on the render side. It borrows a system from its Particle, and in each frame places it, steps it and,
/// if a camera sees it, captures what its renderers show. Those sub-renderables are drawn, never itself.
///
/// Commands and the consume step belong to the thread that drives; a frame's three steps to one worker.
class ParticleRenderable final : public SynchronizableRenderable
{
public:
    explicit ParticleRenderable( GraphicsScene& scene );

    ~ParticleRenderable() override;

    // Commands

    /// Gives its system back and takes one of that particle, if there is one. The next update starts it, as if it had
    /// been so many seconds ago.
    void ChangeParticle( SharedPtr<Particle> particle, float playedFor = 0 );
    void RefreshMaterials();

    /// Lets its system play out where it is, if the particle wants that. Otherwise it is released.
    void ReleaseParticleSystem();

    /// Gives its system back and leaves the scene, unless it has.
    void Release() override;

    /// States that are still to be drawn may name it.
    void ScheduleRelease() override { m_releaseCountdown = cLogicStateCount; }

    // The consume step

    bool HasParticleSystem() const { return m_system; }

    bool IsStopRequested() const { return m_isStopRequested; }

    bool IsSystemStopped() const;

    /// As of its last update.
    Math::Sphere GetBoundingSphere() const { return { m_boundingRadius, m_position }; }

    /// Those that see it until the next state comes.
    SmallVector<ParticleCore::CameraInfo, 2>& GetCameras() { return m_cameras; }

    // A frame

    void SetTransform( const Math::Transform& transform, bool isTeleported );

    /// Lets the time pass that has gone by since its last update.
    void Update( const FrameBlendInfo& frame );
    void PrepareFrame();

    /// Of the frame, in the order in which they are drawn.
    std::span<const ParticleSubRenderable> GetSubRenderables() const
    {
        return { m_subRenderables.data(), m_subRenderables.size() };
    }

    // The logic side

    /// Nothing while it has to go on wherever it is: it is young, or will end by itself.
    Optional<float> GetCullingRadius() const;

    /// Asked by each view that does not see it: true now and then, so that it goes on.
    bool IsDueUnseen();

    /// Its component is not visible: where it appears again, it leaves no trail on the way there.
    void NoteHiding() { m_wasHidden = true; }

    /// Whether it has been hidden since the last call.
    bool ConsumeHiding()
    {
        const bool wasHidden = m_wasHidden;
        m_wasHidden = false;
        return wasHidden;
    }

    SharedPtr<Particle> m_requested; ///< by the last command that was placed

    void GetRenderOperation( Ogre::RenderOperation& operation ) const override;

    std::uint16_t GetNumPasses() const override { return std::uint16_t( m_subRenderables.size() ); }

private:
    void ReturnSystem();
    void ApplyParameters();

    GraphicsScene& m_scene;
    SharedPtr<Particle> m_parent;
    ParticleCore::ParticleSystem* m_system = nullptr;
    ParticleTimingEntry* m_timing = nullptr;
    Vector<ParticleSubRenderable> m_subRenderables;
    SmallVector<ParticleCore::CameraInfo, 2> m_cameras;
    Math::Vector3 m_position;
    Math::Vector3 m_scale{ 1, 1, 1 };
    float m_boundingRadius = 0;
    SharedValue<float> m_cullingRadius = -1;
    SharedValue<std::uint32_t> m_unseenCount;
    SharedValue<bool> m_wasHidden = false;
    std::chrono::nanoseconds m_latestUpdate{};
    float m_playedFor = 0; ///< when it starts
    bool m_isStarted = false;
    bool m_isStopRequested = false;
};

} // namespace Vorl
