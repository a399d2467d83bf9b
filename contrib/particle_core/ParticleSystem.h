#pragma once

#include <OgreMovableObject.h>
#include <contrib/particle_core/PCSceneNode.h>
#include <contrib/particle_core/ParticleSystemListener.h>
#include <contrib/particle_core/SystemDefinition.h>
#include <vorl/base/ListenerList.h>

namespace ParticleCore
{

/// The type by which scene managers know particle systems.
extern const Ogre::String ParticleSystemTypeName;

enum class SystemState
{
    needsPrepare,
    running,
    stopped
};

/// One running effect: techniques at a node. It is a particle itself, so that others can emit it.
///
///     ParticleSystem system( "fountain" );
///     system.assign( definition );
///     system.attachToSceneNode();
///     system.start();
///     ...
///     system.advance( seconds );
///     system.notifyCamera( camera );
///     system.queueForRendering( list, false );
///
/// It belongs to one thread at a time. Making, preparing and destroying one call the rendering library's managers;
/// after that it touches nothing that others share. Its scales are changed by their setters.
class ParticleSystem final
    : public Ogre::MovableObject
    , public PseudoParticle
    , public SystemDefinition
{
public:
    explicit ParticleSystem( const Ogre::String& name );
    ~ParticleSystem() override;

    /// Takes the attributes, and copies of the techniques. One without a renderer gets a "Billboard".
    void assign( const SystemDefinition& definition );

    /// `assign` with the template name, the scene manager and the state of another system.
    ParticleSystem& operator=( const ParticleSystem& source );

    ParticleTechnique& addTechnique( UniquePtr<ParticleTechnique> technique );

    const ComponentList<ParticleTechnique>& getTechniques() const { return techniques; }

    void addListener( ParticleSystemListener& listener ) { m_listeners.Add( listener ); }

    /// And those of its techniques. One of them may call this.
    void removeListeners();

    // Setting it up

    /// Where the systems that it emits are made.
    void setSceneManager( Ogre::SceneManager* sceneManager ) { m_sceneManager = sceneManager; }

    /// The name under which the manager knows its template.
    void setTemplateName( UtfStringView name ) { m_templateName = name; }

    /// Whether the library's controller of the frame time, where there is one, updates it once it is attached.
    void setControllerEnabled( bool isEnabled );

    /// To its own node, below which those of the systems that it emits hang.
    void attachToSceneNode() { m_sceneNode.attachObject( this ); }

    void prepareLowCostEmitters();

    /// The next update makes all that the techniques need, and leaves it stopped.
    void prepare() { m_state = SystemState::needsPrepare; }

    /// Reports the emitters through which a technique or system would emit itself; they emit nothing from now on.
    /// Emitters may emit themselves, as the quota holds them: those are only marked.
    void dropCircularEmissions();

    /// For the pools of its techniques: a stopped copy of a template, at a node below its own.
    std::shared_ptr<ParticleSystem> createEmittedSystem( const ParticleSystem& pattern, UtfStringView name );

    // Running it

    void start();
    void stop();
    void resume();

    /// It emits no more, and stops when the last particle has gone.
    void fadeOut();

    /// One step. Nothing happens while it is not attached.
    void update( float timeElapsed );

    /// Lets time pass in steps that are short enough for all that lives at the end, however long it is: a frame, a
    /// time out of view, or all that has been played before loading. Its node has come evenly to where it is now.
    void advance( float seconds );

    /// It has been put where it is now, and has not come there: it leaves no trail on the way.
    void jump() { m_hasJumped = true; }

    bool hasJumped() const { return m_hasJumped; }

    /// What emits it has this scale and speed, and its own file's come on top.
    void inheritScale( const Vector3& ownerScale ) { setScale( ownerScale * m_patternScale ); }

    void inheritScaleVelocity( float owners ) { setScaleVelocity( owners * m_patternScaleVelocity ); }

    void setScale( const Vector3& newScale );
    void setScaleVelocity( float newScaleVelocity );
    void setEmissionMultiplier( float multiplier );
    void refreshMaterials();

    /// A camera sees it. That chooses the level of detail, and the order of sorted particles.
    void notifyCamera( const CameraInfo& camera );

    /// Lets the renderers add what they show; `extra` is handed on to them.
    void queueForRendering( RenderList& list, bool extra );

    SystemState getState() const { return m_state; }

    bool isFadingOut() const { return m_isFadingOut; }

    float getTimeSinceStart() const { return m_timeSinceStart; }

    /// After so long, nothing is left of what it emits now.
    float getLongestLife() const;

    Vector3 worldPosition() const;
    Quaternion worldOrientation() const;

    /// How it has moved and turned since the step before, and where a point is that has turned with it.
    const Vector3& getDisplacement() const { return m_displacement; }

    const Quaternion& getTurn() const { return m_turn; }

    Vector3 turnAlong( const Vector3& point ) const
    {
        return m_latestPosition + RotateVector( m_turn, point - m_latestPosition );
    }

    /// Otherwise its box stays as it is three seconds after the start, which is enough for what is always seen.
    bool boundsAlwaysUpdated = false;

    /// Low-cost particles are affected in every other step only. That needs steps of one length.
    bool leavesOutSteps = true;

    // As a particle

    void prepareForEmission() override;
    void prepareForExpiration( ParticleTechnique& technique, float seconds ) override;

    /// Starts one that is not running; stops it in every other case.
    void setEnabled( bool on ) override;

    /// Runs its behaviours, and takes its node to where it has flown.
    void process( ParticleTechnique& technique, float seconds ) override;

    // As a movable object. It is drawn through queueForRendering alone.

    const Ogre::String& getMovableType() const override { return ParticleSystemTypeName; }

    const Ogre::AxisAlignedBox& getBoundingBox() const override { return m_box; }

    Ogre::Real getBoundingRadius() const override { return m_boundingRadius; }

    void _notifyAttached( Ogre::Node* parent, bool isTagPoint = false ) override;
    void _updateRenderQueue( Ogre::RenderQueue* queue ) override;
    void setRenderQueueGroup( Ogre::uint8 group ) override;

    void visitRenderables( Ogre::Renderable::Visitor*, bool ) override {}

private:
    void fire( ParticleSystemEvent::Code code, ParticleTechnique* technique = nullptr );
    void destroyController();

    // ParticleSystemUpdate.cpp
    void run( float timeElapsed );

    /// Answers how many particles live.
    std::size_t stepTechniques( float seconds, bool affectorsOn );
    void takeBounds( const Vorl::Math::Aabb& worldBox );

    /// An update that does not change whether it counts as seen.
    void runStep( float seconds );
    void runFastForward();

    PCSceneNode m_sceneNode;
    Ogre::SceneManager* m_sceneManager = nullptr;
    UtfString m_templateName;
    Vorl::ListenerList<ParticleSystemListener> m_listeners;
    Ogre::Controller<Ogre::Real>* m_controller = nullptr;
    bool m_isControllerEnabled = true;
    bool m_hasLowCostEmitters = false;

    SystemState m_state = SystemState::stopped;
    bool m_isFadingOut = false;
    bool m_hadParticles = false;
    bool m_wasSeen = true; ///< or queued, since its last update
    bool m_hasJumped = false;
    float m_hiddenTime = 0;
    float m_timeSinceStart = 0;
    float m_timeSinceLastIteration = 0;
    std::size_t m_currentLodIndex = 0;
    Vector3 m_patternScale{ 1, 1, 1 }; ///< of its own file, if it is emitted
    float m_patternScaleVelocity = 1;
    Ogre::AxisAlignedBox m_box; ///< in the space of its node
    float m_timeToNewBox = 0;   ///< until then it also holds what a jump has left behind
    float m_boundingRadius = 1;

    // As of the last step
    Vector3 m_latestPosition;
    Quaternion m_latestOrientation;
    Vector3 m_displacement;
    Quaternion m_turn;
};

} // namespace ParticleCore
