#include <contrib/particle_core/ParticleSystem.h>

#include <OgreController.h>
#include <OgreControllerManager.h>
#include <contrib/particle_core/OgreValues.h>
#include <contrib/particle_core/ParticleSystemManager.h>

#include <vorl/report/Report.h>

namespace ParticleCore
{

const Ogre::String ParticleSystemTypeName = "PCParticleSystem";

namespace
{

/// Hands the frame time to a system.
struct ParticleSystemUpdateValue final : Ogre::ControllerValue<Ogre::Real>
{
    explicit ParticleSystemUpdateValue( ParticleSystem& updated )
        : system( updated )
    {
    }

    Ogre::Real getValue() const override { return 0; }

    void setValue( Ogre::Real seconds ) override { system.update( seconds ); }

    ParticleSystem& system;
};

} // namespace

ParticleSystem::ParticleSystem( const Ogre::String& name )
    : MovableObject( name )
    , PseudoParticle( ParticleKind::System )
{
}

ParticleSystem::~ParticleSystem()
{
    fire( ParticleSystemEvent::deleting );
    techniques.clear();
    m_listeners = {};
    detachFromParent(); // while all that the notification uses is still there
    destroyController();
}

void ParticleSystem::assign( const SystemDefinition& definition )
{
    ComponentList<ParticleTechnique> copies = definition.techniques;
    techniques.clear();
    SystemAttributes::operator=( definition );
    for ( UniquePtr<ParticleTechnique>& technique : copies )
    {
        if ( !technique->getRenderer() )
            technique->setRenderer( ParticleSystemManager::createDefaultRenderer() );
        addTechnique( std::move( technique ) );
    }
}

ParticleSystem& ParticleSystem::operator=( const ParticleSystem& source )
{
    assign( source );
    m_templateName = source.m_templateName;
    m_sceneManager = source.m_sceneManager;
    m_state = source.m_state;
    m_timeSinceStart = source.m_timeSinceStart;
    m_timeSinceLastIteration = source.m_timeSinceLastIteration;
    m_isFadingOut = source.m_isFadingOut;
    m_hasLowCostEmitters = source.m_hasLowCostEmitters;
    return *this;
}

ParticleTechnique& ParticleSystem::addTechnique( UniquePtr<ParticleTechnique> technique )
{
    technique->setParentSystem( this );
    technique->setScale( scale );
    technique->setScaleVelocity( scaleVelocity );
    return *techniques.emplace_back( std::move( technique ) );
}

void ParticleSystem::removeListeners()
{
    m_listeners.Call( [this]( ParticleSystemListener& listener ) { m_listeners.Remove( listener ); } );
    for ( const UniquePtr<ParticleTechnique>& technique : techniques )
        technique->removeListeners();
}

void ParticleSystem::prepareLowCostEmitters()
{
    for ( const UniquePtr<ParticleTechnique>& technique : techniques )
        for ( const UniquePtr<ParticleEmitter>& emitter : technique->getEmitters() )
            if ( emitter->lowCost )
            {
                emitter->prepareLowCost();
                m_hasLowCostEmitters = true;
            }
}

void ParticleSystem::setScale( const Vector3& newScale )
{
    scale = newScale;
    for ( const UniquePtr<ParticleTechnique>& technique : techniques )
        technique->setScale( scale );
}

void ParticleSystem::setScaleVelocity( float newScaleVelocity )
{
    scaleVelocity = newScaleVelocity;
    for ( const UniquePtr<ParticleTechnique>& technique : techniques )
        technique->setScaleVelocity( scaleVelocity );
}

void ParticleSystem::setEmissionMultiplier( float multiplier )
{
    for ( const UniquePtr<ParticleTechnique>& technique : techniques )
        for ( const UniquePtr<ParticleEmitter>& emitter : technique->getEmitters() )
            emitter->emissionMultiplier = multiplier;
}

void ParticleSystem::refreshMaterials()
{
    for ( const UniquePtr<ParticleTechnique>& technique : techniques )
        technique->refreshMaterials();
}

Vector3 ParticleSystem::worldPosition() const
{
    if ( markedForEmission )
        return hot->position;
    return mParentNode ? fromOgre( mParentNode->_getDerivedPosition() ) : Vector3();
}

Quaternion ParticleSystem::worldOrientation() const
{
    // The node of an emitted system hangs below its owner's, and is not turned against it.
    return mParentNode ? fromOgre( mParentNode->_getDerivedOrientation() ) : Quaternion();
}

void ParticleSystem::notifyCamera( const CameraInfo& camera )
{
    const bool isMainCamera =
        mainCameraName.empty() || camera.name == Vorl::StringHash( mainCameraName.View() );
    const Vector3 offset = camera.position - worldPosition();
    const float distance = Dot( offset, offset );
    const std::size_t level =
        std::ranges::find_if( lodDistances, [&]( float next ) { return next > distance; } ) -
        lodDistances.begin();
    for ( const UniquePtr<ParticleTechnique>& technique : techniques )
    {
        if ( isMainCamera )
            technique->setCameraDistanceSquared( distance );
        if ( isMainCamera && !lodDistances.empty() && !technique->markedForEmission )
        {
            technique->enabled = technique->lodIndex == level;
            if ( technique->enabled && std::exchange( m_currentLodIndex, level ) != level )
                fire( ParticleSystemEvent::lodTransition, technique.get() );
        }
        technique->onCamera( camera );
    }
    m_wasSeen = true;
}

void ParticleSystem::queueForRendering( RenderList& list, bool extra )
{
    for ( const UniquePtr<ParticleTechnique>& technique : techniques )
        technique->queueForRendering( list, extra );
    m_wasSeen = true;
}

void ParticleSystem::prepareForEmission()
{
    PseudoParticle::prepareForEmission();
    start();
}

void ParticleSystem::prepareForExpiration( ParticleTechnique& technique, float seconds )
{
    PseudoParticle::prepareForExpiration( technique, seconds );
    stop();
}

void ParticleSystem::setEnabled( bool on )
{
    PseudoParticle::setEnabled( on );
    if ( on && m_state != SystemState::running )
        start();
    else
        stop();
}

void ParticleSystem::process( ParticleTechnique& technique, float seconds )
{
    PseudoParticle::process( technique, seconds );
    const ParticleSystem& owner = *technique.getParentSystem();
    // A node ends the program over what is no number.
    if ( mParentNode && owner.mParentNode && std::isfinite( Dot( hot->position, hot->position ) ) )
        mParentNode->setPosition( owner.mParentNode->convertWorldToLocalPosition( toOgre( hot->position ) ) );
}

void ParticleSystem::setControllerEnabled( bool isEnabled )
{
    m_isControllerEnabled = isEnabled;
    if ( !isEnabled )
        destroyController();
}

void ParticleSystem::destroyController()
{
    if ( m_controller && Ogre::ControllerManager::getSingletonPtr() )
        Ogre::ControllerManager::getSingleton().destroyController( m_controller );
    m_controller = nullptr;
}

void ParticleSystem::_notifyAttached( Ogre::Node* parent, bool isTagPoint )
{
    fire( ParticleSystemEvent::attaching );
    MovableObject::_notifyAttached( parent, isTagPoint );
    Ogre::ControllerManager* controllers = Ogre::ControllerManager::getSingletonPtr();
    if ( !parent )
        destroyController();
    else if ( !m_controller && m_isControllerEnabled && controllers )
        m_controller = controllers->createFrameTimePassthroughController(
            Ogre::ControllerValueRealPtr( new ParticleSystemUpdateValue( *this ) ) );
    for ( const UniquePtr<ParticleTechnique>& technique : techniques )
        technique->onAttached( parent, isTagPoint );
    fire( ParticleSystemEvent::attached );
}

void ParticleSystem::_updateRenderQueue( Ogre::RenderQueue* )
{
    Vorl::Assert( "PC: A particle system is drawn through queueForRendering." );
}

void ParticleSystem::setRenderQueueGroup( Ogre::uint8 group )
{
    MovableObject::setRenderQueueGroup( group );
    for ( const UniquePtr<ParticleTechnique>& technique : techniques )
        if ( ParticleRenderer* renderer = technique->getRenderer() )
            renderer->renderQueueGroup = group;
}

void ParticleSystem::fire( ParticleSystemEvent::Code code, ParticleTechnique* technique )
{
    const ParticleSystemEvent event{
        code, technique ? technique->name.View() : UtfStringView( mName ), technique };
    m_listeners.Call( &ParticleSystemListener::handleEvent, this, event );
}

} // namespace ParticleCore
