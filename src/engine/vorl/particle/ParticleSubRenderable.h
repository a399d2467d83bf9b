#pragma once

#include <OgreRenderOperation.h>

#include <contrib/particle_core/Components.h>
#include <vorl/scene/Renderable.h>

namespace Vorl
{

/// What a renderer of particles has queued, as the engine draws it. The geometry stays the renderer's.
class ParticleSubRenderable final : public Renderable
{
public:
    ParticleSubRenderable() { m_renderableType = RT_PARTICLE; }

    /// It must not move from then on.
    void Setup( const ParticleCore::QueuedRenderable& queued );

    void GetRenderOperation( Ogre::RenderOperation& operation ) const override { operation = m_operation; }

    std::size_t FillPassNodes( PassSubmitEntry* entries, std::size_t capacity ) const override;

private:
    Math::Matrix4 m_world;
    Ogre::RenderOperation m_operation;
    std::uint32_t m_techniqueKey = 0;
};

/// One for each that is queued: by group, then by priority, then solid, sorted and unsorted ones.
void CaptureParticles( ParticleCore::RenderList& queued, Vector<ParticleSubRenderable>& captured );

/// Tells what a renderer queues its material, which is marked as one of particles. Nothing is loaded:
/// "error_particle" stands in for one that is not.
void AssignParticleMaterial( Ogre::Renderable& renderable, UtfStringView name );

} // namespace Vorl
