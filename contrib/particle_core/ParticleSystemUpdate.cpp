// The life of a system, from its start to its stop.

#include <cfloat>

#include <contrib/particle_core/OgreValues.h>
#include <contrib/particle_core/ParticleSystem.h>

namespace ParticleCore
{

using Event = ParticleSystemEvent;

/// So long after its start a system's box follows its particles.
static constexpr float cBoundsUpdatePeriod = 3;

/// Of one update, and of a fast forward: a file cannot make either last for ever.
static constexpr int cMaxSteps = 10000;

/// How time passes that is longer than a step.
static constexpr float cLongestStep = 0.1f;
static constexpr int cMaxShortSteps = 20;
static constexpr float cFirstStep = 1.0f / 60; ///< a burst begins in one place

void ParticleSystem::start()
{
    fire( Event::starting );
    setVisible( true );
    m_state = SystemState::running;
    enabled = m_wasSeen = true;
    m_isFadingOut = m_hadParticles = false;
    m_timeSinceStart = m_hiddenTime = m_timeSinceLastIteration = m_timeToNewBox = 0;
    m_currentLodIndex = 0;
    m_box.setExtents( Ogre::Vector3::ZERO, Ogre::Vector3::ZERO );
    m_latestPosition = worldPosition();
    m_latestOrientation = worldOrientation();
    for ( const UniquePtr<ParticleTechnique>& technique : techniques )
        technique->start();
    runFastForward();
    fire( Event::started );
}

void ParticleSystem::runFastForward()
{
    const float step = fastForward.step >= cShortestInterval ? fastForward.step : 1.0f / 60;
    for ( int steps = 0; float( steps ) * step < fastForward.time && steps < cMaxSteps; ++steps )
        runStep( step );
}

void ParticleSystem::runStep( float seconds )
{
    const bool wasSeen = m_wasSeen;
    update( seconds );
    m_wasSeen = wasSeen;
}

float ParticleSystem::getLongestLife() const
{
    // What is emitted lives on after its emitter.
    float ofParticles = 0, ofEmitters = 0, ofSystems = 0;
    for ( const UniquePtr<ParticleTechnique>& technique : techniques )
    {
        for ( const UniquePtr<ParticleEmitter>& emitter : technique->getEmitters() )
        {
            const float life = std::max( { emitter->timeToLive.min, emitter->timeToLive.max, 0.0f } );
            if ( emitter->emits.kind == ParticleKind::Visual )
                ofParticles = std::max( ofParticles, life );
            else
                ofEmitters += life;
        }
        technique->getPool().systems.visitAll( [&]( const ParticleSystem& emitted )
            { ofSystems = std::max( ofSystems, emitted.getLongestLife() ); } );
    }
    return ofParticles + ofEmitters + ofSystems;
}

void ParticleSystem::advance( float seconds )
{
    if ( !( seconds > cLongestStep ) || !mParentNode || m_state != SystemState::running )
        return update( seconds );

    const float interval = std::exchange( iterationInterval, 0.0f );
    const bool leftOutSteps = std::exchange( leavesOutSteps, false );
    Ogre::Node& node = *mParentNode;
    const Ogre::Vector3 position = node.getPosition(), way = toOgre( worldPosition() - m_latestPosition );
    const bool isMoving = &node == &m_sceneNode && !m_hasJumped && way != Ogre::Vector3::ZERO;
    auto runUntil = [&, left = seconds]( float nextLeft ) mutable
    {
        if ( isMoving )
            node.setPosition( position - way * ( nextLeft / seconds ) );
        runStep( left - nextLeft );
        left = nextLeft;
    };

    // Nothing is left of what lies further back than the longest life, so that one step does for it.
    float rest = seconds;
    if ( m_timeSinceStart == 0 )
        runUntil( rest -= cFirstStep );
    if ( const float life = getLongestLife() / std::max( scaleTime, FLT_MIN ); life < rest )
        runUntil( rest = life );
    // Even steps, which only grow with their distance from the end if there would be too many.
    const int count = int( std::clamp( std::ceil( rest / cLongestStep ), 1.0f, float( cMaxShortSteps ) ) );
    const float even = std::min( rest, cLongestStep * float( count ) );
    for ( int stepsLeft = count; stepsLeft--; )
    {
        const float share = float( stepsLeft ) / float( count );
        runUntil( even * share + ( rest - even ) * share * share * share * share );
    }
    m_wasSeen = false;
    iterationInterval = interval;
    leavesOutSteps = leftOutSteps;
}

void ParticleSystem::stop()
{
    if ( m_state == SystemState::stopped )
        return;
    fire( Event::stopping );
    setVisible( false );
    m_state = SystemState::stopped;
    for ( const UniquePtr<ParticleTechnique>& technique : techniques )
        technique->stop();
    m_box.setNull();
    m_boundingRadius = 0;
    if ( mParentNode )
        mParentNode->needUpdate();
    enabled = m_isFadingOut = false;
    fire( Event::stopped );
}

void ParticleSystem::resume()
{
    if ( m_state == SystemState::stopped )
        return;
    fire( Event::resuming );
    m_state = SystemState::running;
    for ( const UniquePtr<ParticleTechnique>& technique : techniques )
        technique->resume();
    fire( Event::resumed );
}

void ParticleSystem::fadeOut()
{
    for ( const UniquePtr<ParticleTechnique>& technique : techniques )
        for ( const UniquePtr<ParticleEmitter>& emitter : technique->getEmitters() )
            emitter->enabled = false;
    m_isFadingOut = true;
}

void ParticleSystem::update( float timeElapsed )
{
    if ( !mParentNode )
        return;
    mParentNode->_update( true, true );
    if ( m_state == SystemState::running )
        run( timeElapsed );
    else if ( m_state == SystemState::needsPrepare )
    {
        fire( Event::preparing );
        for ( const UniquePtr<ParticleTechnique>& technique : techniques )
            technique->prepare();
        m_state = SystemState::stopped;
        fire( Event::prepared );
    }
}

void ParticleSystem::run( float timeElapsed )
{
    const bool isHidden = !std::exchange( m_wasSeen, false ) && nonvisibleUpdateTimeout > 0;
    m_hiddenTime = isHidden ? m_hiddenTime + timeElapsed : 0;
    if ( isHidden && m_hiddenTime >= nonvisibleUpdateTimeout )
    {
        m_hasJumped = true; // it emits nothing on its way
        return m_isFadingOut ? stop() : void();
    }
    const bool affectorsOn = !( isHidden && m_hasLowCostEmitters );

    const float scaled = std::max( timeElapsed * scaleTime, 0.0f );
    m_timeSinceStart += scaled;
    const bool isTimeoutAhead = m_timeSinceStart < fixedTimeout;
    if ( fixedTimeout > 0 && !isTimeoutAhead && !m_isFadingOut )
        return stop();

    std::optional<std::size_t> live;
    if ( iterationInterval >= cShortestInterval )
    {
        m_timeSinceLastIteration =
            std::min( m_timeSinceLastIteration + scaled, iterationInterval * cMaxSteps );
        for ( ; m_timeSinceLastIteration >= iterationInterval && m_state == SystemState::running;
              m_timeSinceLastIteration -= iterationInterval )
            live = stepTechniques( iterationInterval, affectorsOn );
    }
    else
        live = stepTechniques( scaled, affectorsOn );

    const bool hasParticles = live.value_or( 0 ) > 0;
    if ( std::exchange( m_hadParticles, hasParticles ) && !hasParticles )
        fire( Event::noParticlesLeft );
    if ( live == 0u && m_isFadingOut && !isTimeoutAhead )
        stop();
}

std::size_t ParticleSystem::stepTechniques( float seconds, bool affectorsOn )
{
    const Vector3 position = worldPosition();
    const Quaternion orientation = worldOrientation();
    m_displacement = position - std::exchange( m_latestPosition, position );
    m_turn = orientation * std::exchange( m_latestOrientation, orientation ).Conjugate();

    const bool isBoxWanted = boundsAlwaysUpdated || m_timeSinceStart < cBoundsUpdatePeriod;
    Vorl::Math::Aabb box{ position, {} };
    std::size_t live = 0;
    for ( const UniquePtr<ParticleTechnique>& technique : techniques )
    {
        if ( technique->markedForEmission || m_state != SystemState::running )
            continue;
        if ( isBoxWanted )
            technique->clearBounds();
        technique->update( seconds, affectorsOn );
        box.Merge( technique->getWorldBox() );
        // One that stands still at another level of detail keeps nothing from fading out.
        if ( technique->enabled || smoothLod || !m_isFadingOut )
            live += technique->getLiveParticleCount();
    }
    if ( std::exchange( m_hasJumped, false ) )
        m_timeToNewBox = getLongestLife();
    else if ( isBoxWanted && m_timeToNewBox > 0 && ( m_timeToNewBox -= seconds ) <= 0 )
        m_box.setExtents( Ogre::Vector3::ZERO, Ogre::Vector3::ZERO );
    if ( isBoxWanted && m_state == SystemState::running )
        takeBounds( box );
    return live;
}

void ParticleSystem::takeBounds( const Vorl::Math::Aabb& worldBox )
{
    const Vector3 &center = worldBox.center, &half = worldBox.halfExtents;
    if ( !std::isfinite( Dot( center, center ) + Dot( half, half ) ) )
        return;
    Ogre::AxisAlignedBox local( toOgre( worldBox.GetMin() ), toOgre( worldBox.GetMax() ) );
    local.transform( mParentNode->_getFullTransform().inverse() );
    local.merge( m_box );
    m_box = local;
    m_boundingRadius = std::max( m_box.getMinimum().length(), m_box.getMaximum().length() );
}

} // namespace ParticleCore
