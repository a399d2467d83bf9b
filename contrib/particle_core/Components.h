#pragma once

#include <contrib/particle_core/Particle.h>

#include <vorl/base/StringHash.h>

namespace Ogre
{
class Node;
class Renderable;
} // namespace Ogre

/// What a technique can have beside emitters, affectors and behaviours. A kind of component describes itself
/// and files its type: its form in files, its copies and its creation by name follow from that.
namespace ParticleCore
{

/// Sees every living particle in each step, one that expires for the last time.
class ParticleObserver : public Vorl::SelfAware<ParticleObserver>
{
public:
    static constexpr const char* cKind = "Observer";

    virtual void onStart() {}

    virtual void onStop() {}

    virtual void onRescale( const Vector3& /*scale*/ ) {}

    virtual void preProcess( ParticleTechnique&, float /*seconds*/ ) {}

    virtual void observe( ParticleTechnique& technique, Particle& particle, float seconds, bool isFirst ) = 0;

    virtual void postProcess( ParticleTechnique&, float /*seconds*/ ) {}

    static void Describe( auto& ) {}
};

/// Something that lives as long as a technique, and is not copied with it.
class ParticleExtern : public Vorl::SelfAware<ParticleExtern>
{
public:
    static constexpr const char* cKind = "Extern";

    static void Describe( auto& ) {}
};

struct CameraInfo
{
    Vorl::StringHash name;
    Vector3 position;
    Vector3 direction;
};

/// What a renderer wants to have drawn.
struct QueuedRenderable
{
    Ogre::Renderable* renderable;
    std::uint8_t group;
    std::uint16_t priority = 100;
    std::uint32_t techniqueKey = 0; ///< which variant of its material
};

using RenderList = Vector<QueuedRenderable>;

/// Makes something to draw of a technique's visual particles. A copy of one is not prepared.
class ParticleRenderer : public Vorl::SelfAware<ParticleRenderer>
{
public:
    static constexpr const char* cKind = "Renderer";

    enum class SortMode
    {
        Direction, ///< along the camera's
        Distance
    };

    virtual void onStart() {}

    virtual void onStop() {}

    virtual void onRescale( const Vector3& /*scale*/ ) {}

    virtual void prepare( ParticleTechnique& ) {}

    virtual void tearDown( ParticleTechnique& ) {}

    /// ParticleTechnique::visitInDrawingOrder gives it the particles.
    virtual void queueForRendering( RenderList& list, ParticleTechnique& technique, bool extra ) = 0;

    virtual void assignMaterial( UtfStringView /*name*/ ) {}

    virtual void onCamera( const CameraInfo& ) {}

    virtual void onAttached( Ogre::Node* /*node*/, bool /*isTagPoint*/ ) {}

    virtual SortMode sortMode() const { return SortMode::Distance; }

    virtual bool usesLocalSpace() const { return false; }

    static void Describe( Vorl::TypeBuilder<ParticleRenderer>& type );

    std::uint8_t renderQueueGroup = 50;
    bool sorting = false; ///< from the back to the front
};

class TechniqueListener
{
public:
    virtual ~TechniqueListener() = default;
    virtual void particleEmitted( ParticleTechnique& technique, Particle& particle ) = 0;
    virtual void particleExpired( ParticleTechnique& technique, Particle& particle ) = 0;
};

/// Lessens a value beyond a distance from the camera, or with `increase` before it.
struct CameraDependency
{
    float threshold = 1000000; ///< squared
    bool increase = false;

    /// False when the value stays as it is.
    bool affect( float& value, float squaredDistance ) const;

    static void Describe( Vorl::TypeBuilder<CameraDependency>& type );
};

} // namespace ParticleCore
