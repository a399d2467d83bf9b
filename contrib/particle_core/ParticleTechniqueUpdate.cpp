// One step of a technique: emit, affect, move and age, take the dead out.

#include <contrib/particle_core/ParticleSystem.h>

namespace ParticleCore
{

void ParticleTechnique::clearBounds()
{
    m_worldBox = {};
    m_isBoxWanted = m_pool.getLiveCount() > 0;
}

void ParticleTechnique::update( float seconds, bool affectorsOn )
{
    if ( !enabled && !( m_system->smoothLod && m_pool.getLiveCount() > 0 ) )
    {
        m_missedTime += m_system->lodDistances.empty() ? 0 : seconds;
        return;
    }
    if ( enabled && m_missedTime > 0 )
        catchUp( std::exchange( m_missedTime, 0.0f ), affectorsOn );
    step( seconds, affectorsOn );
}

void ParticleTechnique::catchUp( float seconds, bool affectorsOn )
{
    constexpr float cLongestStep = 0.1f;
    const bool leftOutSteps = std::exchange( m_system->leavesOutSteps, false );
    const float life = std::min( seconds, m_system->getLongestLife() );
    if ( life < seconds )
        step( seconds - life, affectorsOn ); // of which nothing is left
    const float count = std::clamp( std::ceil( life / cLongestStep ), 1.0f, 20.0f );
    for ( float done = 0; done < count; ++done )
        step( life / count, affectorsOn );
    m_system->leavesOutSteps = leftOutSteps;
}

void ParticleTechnique::step( float seconds, bool affectorsOn )
{
    prepare();
    m_latestPosition = worldPosition();
    m_orientation = m_system->worldOrientation();
    measureDisplacements();
    for ( const UniquePtr<ParticleEmitter>& emitter : m_emitters )
        if ( !emitter->markedForEmission ) // its time passes at another level of detail too
            emit( *emitter, emitter->particlesToEmit( seconds ), seconds );

    preProcess( seconds );
    if ( affectorsOn )
        affect( seconds );
    if ( advance( seconds, affectorsOn ) > 0 )
        m_pool.returnExpired();
    if ( m_isBoxWanted )
        measureBox(); // without those that a long step has taken far away, and ended
    if ( m_hash && affectorsOn )
        fillSpatialHash( seconds );
    postProcess( seconds );
}

void ParticleTechnique::emit( ParticleEmitter& emitter, std::uint32_t requested, float seconds )
{
    requested = enabled && emitter.enabled ? std::min( requested, visualParticleQuota ) : 0;
    const Vorl::StringHash emitted = requested ? emitter.emits.name.View() : UtfStringView();
    const bool leavesTrail =
        !emitter.keepLocal && !keepLocal && !m_system->keepLocal && !m_system->hasJumped();
    const Vector3 way = leavesTrail ? emitter.displacement : Vector3();
    const Vector3 mirror( std::copysign( 1.0f, m_scale.x ), std::copysign( 1.0f, m_scale.y ),
        std::copysign( 1.0f, m_scale.z ) );
    for ( std::uint32_t index = 0; index < requested; ++index )
    {
        Particle* particle = m_pool.takeParticle( emitter.emits.kind, emitted );
        if ( !particle )
            return;
        HotRecord& record = *particle->hot;
        const float share = float( index ) / float( requested ); // of the step, since it was emitted
        particle->sourceEmitter = &emitter;
        particle->emitterLife = emitter.lives;
        emitter.setUpParticle( *particle );
        record.direction = RotateVector( m_orientation, record.direction * mirror );
        record.position += record.direction * ( m_scaleVelocity * seconds * share ) - way * share;
        // Mostly it is about to age by the whole step, and has to end up at its own age.
        record.timeToLive += seconds * ( m_hasAged ? -share : 1 - float( index + 1 ) / float( requested ) );
        particle->prepareForEmission();
        visitEnabledAffectors(
            [&]( ParticleAffector& affector )
            {
                if ( &affector != particle )
                    affector.setUpParticle( *particle, seconds, seconds * share );
            } );
        m_listeners.Call( &TechniqueListener::particleEmitted, *this, *particle );
    }
}

void ParticleTechnique::measureDisplacements()
{
    for ( const UniquePtr<ParticleEmitter>& emitter : m_emitters )
        if ( !emitter->markedForEmission )
            emitter->measureDisplacement();
    m_pool.emitters.visitLive( []( ParticleEmitter& emitted ) { emitted.measureDisplacement(); } );
}

void ParticleTechnique::preProcess( float seconds )
{
    visitOwnComponents(
        [&]( auto& component )
        {
            if ( component.enabled )
                component.preProcess( *this, seconds );
        } );
    m_pool.affectors.visitLive( [&]( ParticleAffector& emitted ) { emitted.preProcess( *this, seconds ); } );
    for ( const UniquePtr<ParticleObserver>& observer : m_observers )
        observer->preProcess( *this, seconds );
}

void ParticleTechnique::affect( float seconds )
{
    const bool hasLowCost = seconds > 0 && m_system->leavesOutSteps && hasLowCostEmitters();
    const auto isDue = [seconds]( const Particle& particle ) { return !particle.hot->expiresIn( seconds ); };
    AffectedParticles particles{ hasLowCost ? std::span<VisualParticle>() : m_pool.getVisualParticles() };
    AffectedParticles lowCost;
    m_affected.clear();
    m_affectedLowCost.clear();
    const auto pick = [&]( Particle& particle )
    {
        const bool isLowCost = hasLowCost && particle.sourceEmitter->lowCost;
        if ( isDue( particle ) && !( isLowCost && ( particle.lowCostToggle ^= true ) ) )
            ( isLowCost ? m_affectedLowCost : m_affected ).push_back( &particle );
    };
    if ( hasLowCost )
        m_pool.visitLive( pick );
    else
        m_pool.visitLivePseudoParticles( pick );
    particles.picked = { m_affected.data(), m_affected.size() };
    lowCost.picked = { m_affectedLowCost.data(), m_affectedLowCost.size() };

    const auto firstInRow = std::ranges::find_if( particles.row, isDue );
    Particle* const first = firstInRow != particles.row.end() ? &*firstInRow
                            : !m_affected.empty()             ? m_affected.front()
                            : !m_affectedLowCost.empty()      ? m_affectedLowCost.front()
                                                              : nullptr;
    if ( !first )
        return;
    visitEnabledAffectors(
        [&]( ParticleAffector& affector )
        {
            affector.beforeFirstParticle( *this, *first, seconds );
            affector.updateScale = 1;
            affector.affectAll( *this, particles, seconds );
            if ( lowCost.picked.empty() )
                return;
            affector.updateScale = 2;
            affector.affectAll( *this, lowCost, seconds );
        } );
}

void ParticleTechnique::measureBox()
{
    constexpr std::size_t cCount = 4;
    const std::span<const VisualParticle> particles = m_pool.getVisualParticles();
    if ( particles.empty() )
        return;
    // Mostly the first one is the oldest, and has come furthest.
    const Vector3 size = particles[0].cold->dimensions * m_scale;
    const Vector3 half( std::max( { std::abs( size.x ), std::abs( size.y ), std::abs( size.z ) } ) / 2 );
    const auto add = [&]( const HotRecord& record )
    {
        if ( !record.expiresIn( 0 ) ) // as some do that emitted emitters have just left behind
            m_worldBox.Merge( { record.position, half } );
    };
    const HotRecord* const records = particles[0].hot;
    add( records[0] );
    const std::size_t offset = m_boxCount++;
    for ( std::size_t index = 1; index < cCount; ++index )
        add( records[( offset + index * particles.size() / cCount ) % particles.size()] );
}

std::size_t ParticleTechnique::advance( float seconds, bool affectorsOn )
{
    const float travel = seconds * m_scaleVelocity;
    std::size_t expiredCount = 0;
    bool isFirst = true;
    // The plain form does without the tests for what most techniques lack.
    const auto step = [&, seconds, travel]( Particle& particle, auto isPlain )
    {
        HotRecord& record = *particle.hot;
        const bool hasExpired = record.expiresIn( seconds );
        if ( !hasExpired && !isPlain )
            stepEmitted( particle, seconds, affectorsOn );
        if ( !hasExpired && !particle.frozen && !particle.justEmitted )
        {
            if ( !isPlain )
                moveAlong( particle );
            record.position += record.direction * travel;
        }
        if ( hasExpired )
            particle.expired = true;
        if ( !isPlain )
        {
            for ( const UniquePtr<ParticleObserver>& observer : m_observers )
                observer->observe( *this, particle, seconds, isFirst );
            isFirst = false;
        }
        if ( particle.justEmitted )
            particle.justEmitted = false;
        record.timeToLive -= seconds;
        if ( hasExpired )
        {
            expire( particle, seconds );
            ++expiredCount;
        }
    };
    const auto stepFully = [&]( Particle& particle ) { step( particle, std::false_type() ); };
    if ( keepLocal || m_system->keepLocal || maxVelocity != cNoMaxVelocity || !m_observers.empty() ||
         std::ranges::any_of( m_emitters, []( const auto& emitter ) { return emitter->keepLocal; } ) )
        std::ranges::for_each( m_pool.getVisualParticles(), stepFully );
    else
        for ( Particle& particle : m_pool.getVisualParticles() )
            step( particle, std::true_type() );
    m_hasAged = true;
    m_pool.visitLivePseudoParticles( stepFully );
    m_hasAged = false;
    return expiredCount;
}

/// With what keeps it local; and its speed is limited.
void ParticleTechnique::moveAlong( Particle& particle ) const
{
    HotRecord& record = *particle.hot;
    const ParticleEmitter& emitter = *particle.sourceEmitter;
    if ( emitter.keepLocal && !emitter.expired && particle.emitterLife == emitter.lives )
        record.position += emitter.displacement;
    else if ( keepLocal )
        record.position += m_latestPosition - m_previousPosition;
    else if ( m_system->keepLocal )
        record.position += m_system->getDisplacement();
    if ( m_system->keepLocal && !keepLocal && m_renderer && !m_renderer->usesLocalSpace() )
    {
        record.position = m_system->turnAlong( record.position );
        record.direction = RotateVector( m_system->getTurn(), record.direction );
    }
    if ( maxVelocity != cNoMaxVelocity && record.direction.Length() > maxVelocity )
        record.direction = record.direction.Normalized() * maxVelocity;
}

void ParticleTechnique::stepEmitted( Particle& particle, float seconds, bool affectorsOn )
{
    if ( !enabled )
        return;
    if ( particle.kind == ParticleKind::Emitter )
    {
        auto& emitter = static_cast<ParticleEmitter&>( particle );
        if ( !( emitter.emitsItself && m_system->isFadingOut() ) )
            emit( emitter, emitter.particlesToEmit( seconds ), seconds );
    }
    else if ( particle.kind == ParticleKind::Technique )
    {
        auto& technique = static_cast<ParticleTechnique&>( particle );
        if ( m_isBoxWanted )
            technique.clearBounds();
        technique.update( seconds, affectorsOn );
        if ( m_isBoxWanted )
            m_worldBox.Merge( technique.getWorldBox() );
    }
    else if ( particle.kind == ParticleKind::System )
    {
        auto& system = static_cast<ParticleSystem&>( particle );
        system.process( *this, seconds );
        system.leavesOutSteps = m_system->leavesOutSteps;
        system.update( seconds );
        if ( m_isBoxWanted )
            m_worldBox.Merge(
                Vorl::Math::Aabb{ system.worldPosition(), Vector3( system.getBoundingRadius() ) } );
    }
}

void ParticleTechnique::expire( Particle& particle, float seconds )
{
    particle.prepareForExpiration( *this, seconds );
    m_listeners.Call( &TechniqueListener::particleExpired, *this, particle );
}

/// After the walk, when nobody reads it and no handle changes its place any more.
void ParticleTechnique::fillSpatialHash( float seconds )
{
    if ( spatialHashingInterval > 0 )
    {
        if ( ( m_hashTimeLeft -= seconds ) >= 0 )
            return;
        m_hashTimeLeft = std::max( m_hashTimeLeft + spatialHashingInterval, 0.0f );
    }
    m_hash->clear();
    if ( seconds > 1 )
        return; // what came in so long a step is not yet as fast as it will be
    m_pool.visitLive( [this]( Particle& particle ) { m_hash->put( particle.hot->position, &particle ); } );
}

void ParticleTechnique::postProcess( float seconds )
{
    m_isBoxWanted = false;
    m_previousPosition = m_latestPosition;
    visitOwnComponents(
        [&]( auto& component )
        {
            if ( component.enabled )
                component.postProcess( *this, seconds );
        } );
    m_pool.affectors.visitLive( [&]( ParticleAffector& emitted ) { emitted.postProcess( *this, seconds ); } );
    for ( const UniquePtr<ParticleObserver>& observer : m_observers )
        observer->postProcess( *this, seconds );
}

} // namespace ParticleCore
