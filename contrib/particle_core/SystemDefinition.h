#pragma once

#include <contrib/particle_core/FastForward.h>
#include <contrib/particle_core/ParticleTechnique.h>

namespace ParticleCore
{

/// What a file says of a system, beside its techniques. Times are in seconds, and one of 0 is not set.
struct SystemAttributes
{
    /// An interval that is shorter is not set either.
    static constexpr float cShortestInterval = 0.001f;

    float iterationInterval = 0;       ///< it is updated in steps of this length
    float nonvisibleUpdateTimeout = 0; ///< so long out of view, it stands still
    float fixedTimeout = 0;            ///< so long after its start, it stops
    FastForward fastForward;
    Vector<float> lodDistances; ///< squared and rising: where each next level of detail begins
    bool smoothLod = false;     ///< the particles of a level that is left live on
    UtfString mainCameraName;   ///< the one that chooses the level; without it every camera does
    Vector3 scale{ 1, 1, 1 };
    float scaleVelocity = 1;
    float scaleTime = 1;
    bool keepLocal = false;        ///< its particles move and turn along with it
    bool tightBoundingBox = false; ///< without effect: a box that shrinks would lose particles
    bool fadeOutOnRelease = false; ///< for its user: it wants to play out
};

/// A system as a file has it: plain data that any thread may read, without the rendering library.
struct SystemDefinition : SystemAttributes
{
    ComponentList<ParticleTechnique> techniques;

    /// The names of the system templates that it emits.
    Vector<UtfString> listEmittedSystems() const;

    static void Describe( Vorl::TypeBuilder<SystemDefinition>& type );
};

} // namespace ParticleCore
