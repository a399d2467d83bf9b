#pragma once

#include <vorl/particle/ParticleRenderable.h>
#include <vorl/perf/ProfilerScope.h>

/// What particle components ask of the render side.
namespace Vorl
{

/// Also gives a renderable its first system.
struct ChangeParticleSystemGraphicsCmd
{
    ParticleRenderable* renderable;
    SharedPtr<Particle> particle;
    float playedFor = 0;

    void Execute( GraphicsScene& ) const
    {
        const ProfilerScope zone( "ChangeParticleSystemGraphicsCmd" );
        renderable->ChangeParticle( particle, playedFor );
    }
};

struct RefreshMaterialsParticleSystemGraphicsCmd
{
    ParticleRenderable* renderable;

    void Execute( GraphicsScene& ) const
    {
        const ProfilerScope zone( "RefreshMaterialsParticleSystemGraphicsCmd" );
        renderable->RefreshMaterials();
    }
};

struct ReleaseParticleSystemGraphicsCmd
{
    ParticleRenderable* renderable;
    bool playsOut;

    void Execute( GraphicsScene& ) const
    {
        const ProfilerScope zone( "ReleaseParticleSystemGraphicsCmd" );
        playsOut ? renderable->ReleaseParticleSystem() : renderable->Release();
    }
};

} // namespace Vorl
