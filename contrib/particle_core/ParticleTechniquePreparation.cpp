// How a technique makes all that it needs to run, and gives it up again.

#include <contrib/particle_core/ParticleSystem.h>
#include <contrib/particle_core/ParticleSystemManager.h>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace ParticleCore
{

namespace
{

template<class T>
T* findNamed( const ComponentList<T>& list, const UtfString& name )
{
    const auto found = std::ranges::find( list, name, []( const UniquePtr<T>& each ) { return each->name; } );
    return found != list.end() && !name.empty() ? found->get() : nullptr;
}

/// What a list has under the names that emitters emit of its kind, each once. An emitter does not emit itself.
template<class T>
Vector<T*> findEmitted(
    const ComponentList<ParticleEmitter>& emitters, ParticleKind kind, const ComponentList<T>& list )
{
    Vector<T*> emitted;
    for ( const UniquePtr<ParticleEmitter>& emitter : emitters )
        if ( emitter->emits.kind == kind &&
             ( kind != ParticleKind::Emitter || emitter->emits.name != emitter->name ) )
            if ( T* pattern = findNamed( list, emitter->emits.name );
                 pattern && std::ranges::find( emitted, pattern ) == emitted.end() )
                emitted.push_back( pattern );
    return emitted;
}

/// How many more each of so many patterns gets.
std::size_t getShare( std::size_t quota, std::size_t present, std::size_t patternCount )
{
    return quota > present && patternCount > 0 ? ( quota - present ) / patternCount : 0;
}

} // namespace

void ParticleTechnique::limitQuotas()
{
    for ( std::uint32_t* quota : { &visualParticleQuota, &emittedEmitterQuota, &emittedTechniqueQuota,
              &emittedAffectorQuota, &emittedSystemQuota, &spatialHashTableSize } )
        if ( *quota > cMaxQuota )
            Vorl::Assert( Vorl::Message( "PC: A quota of ", std::exchange( *quota, cMaxQuota ),
                " in technique '", name.View(), "' is limited to ", cMaxQuota, '.' ) );
}

bool ParticleTechnique::emitsVisualParticles() const
{
    return std::ranges::any_of(
        m_emitters, []( const auto& emitter ) { return emitter->emits.kind == ParticleKind::Visual; } );
}

bool ParticleTechnique::hasLowCostEmitters() const
{
    return std::ranges::any_of( m_emitters, []( const auto& emitter ) { return emitter->lowCost; } );
}

void ParticleTechnique::markEmittedComponents()
{
    for ( const UniquePtr<ParticleEmitter>& emitter : m_emitters )
        emitter->markedForEmission = false;
    for ( const UniquePtr<ParticleAffector>& affector : m_affectors )
        affector->markedForEmission = false;
    const auto mark = [this]( ParticleKind kind, const auto& list )
    {
        for ( Particle* pattern : findEmitted( m_emitters, kind, list ) )
            pattern->markedForEmission = true;
    };
    mark( ParticleKind::Emitter, m_emitters );
    mark( ParticleKind::Affector, m_affectors );
    mark( ParticleKind::Technique, m_system->getTechniques() );
}

void ParticleTechnique::setRenderer( UniquePtr<ParticleRenderer> renderer )
{
    if ( std::exchange( m_isRendererPrepared, false ) )
        m_renderer->tearDown( *this );
    m_renderer = std::move( renderer );
    m_isPrepared = false;
}

void ParticleTechnique::refreshMaterials()
{
    if ( m_isRendererPrepared )
        m_renderer->assignMaterial( materialName );
    m_pool.techniques.visitAll( []( ParticleTechnique& emitted ) { emitted.refreshMaterials(); } );
    m_pool.systems.visitAll( []( ParticleSystem& emitted ) { emitted.refreshMaterials(); } );
}

void ParticleTechnique::prepare()
{
    if ( m_isPrepared )
        return;
    limitQuotas();
    m_system->dropCircularEmissions();
    markEmittedComponents();
    if ( m_renderer && !m_isRendererPrepared )
    {
        m_renderer->prepare( *this );
        m_renderer->assignMaterial( materialName );
        m_isRendererPrepared = true;
    }
    const auto prepareAll = [this]( const auto& list )
    {
        for ( const auto& component : list )
        {
            component->parentTechnique = this;
            component->prepare( *this );
        }
    };
    prepareAll( m_emitters );
    prepareAll( m_affectors );

    m_hash.reset();
    if ( std::ranges::any_of(
             m_affectors, []( const auto& affector ) { return affector->readsSpatialHash(); } ) )
        m_hash.emplace( spatialHashTableSize, spatialHashingCellDimension, spatialHashingCellOverlap );
    fillPools();
    m_affected.reserve( m_pool.size() );
    if ( hasLowCostEmitters() )
        m_affectedLowCost.reserve( m_pool.size() );
    m_isPrepared = true;
}

void ParticleTechnique::fillPools()
{
    const auto fill =
        [this]<class T>( PoolMap<T>& map, std::size_t quota, ParticleKind kind, const ComponentList<T>& list )
    {
        const Vector<T*> patterns = findEmitted( m_emitters, kind, list );
        const std::size_t share = getShare( quota, map.size(), patterns.size() );
        for ( const T* pattern : patterns )
            for ( std::size_t made = 0; made < share; ++made )
            {
                T& copy = map.addElement( pattern->name.View(), ComponentRegistry<T>::duplicate( pattern ) );
                copy.markedForEmission = true;
                copy.cold->behaviours = m_behaviours;
                if constexpr ( std::is_same_v<T, ParticleTechnique> )
                    copy.prepare();
                else
                    copy.prepare( *this );
            }
    };
    fill( m_pool.emitters, emittedEmitterQuota, ParticleKind::Emitter, m_emitters );
    fill( m_pool.affectors, emittedAffectorQuota, ParticleKind::Affector, m_affectors );
    fill( m_pool.techniques, emittedTechniqueQuota, ParticleKind::Technique, m_system->getTechniques() );
    fillSystemPool();
    if ( emitsVisualParticles() )
        m_pool.makeRoom( visualParticleQuota, m_behaviours );
}

void ParticleTechnique::fillSystemPool()
{
    const auto emitsSystems = []( const auto& emitter )
    { return emitter->emits.kind == ParticleKind::System; };
    const std::size_t share = getShare(
        emittedSystemQuota, m_pool.systems.size(), std::ranges::count_if( m_emitters, emitsSystems ) );
    ParticleSystemManager& manager = ParticleSystemManager::instance();
    for ( const UniquePtr<ParticleEmitter>& emitter : m_emitters )
    {
        const UtfStringView templateName = emitter->emits.name;
        const auto pattern = emitsSystems( emitter ) ? manager.getSystemTemplate( templateName ) : nullptr;
        for ( std::size_t made = 0; pattern && made < share; ++made )
        {
            const Vorl::Message ownName(
                templateName, "##", static_cast<const void*>( &m_pool ), "##", m_pool.systems.size() );
            ParticleSystem& system = m_pool.systems.addElement(
                templateName, m_system->createEmittedSystem( *pattern, ownName.View() ) );
            system.cold->behaviours = m_behaviours;
            system.inheritScale( m_scale );
            system.inheritScaleVelocity( m_scaleVelocity );
        }
    }
}

void ParticleTechnique::tearDown()
{
    m_hash.reset();
    m_pool.affectors.visitAll( [this]( ParticleAffector& emitted ) { emitted.tearDown( *this ); } );
    m_pool.emitters.visitAll( [this]( ParticleEmitter& emitted ) { emitted.tearDown( *this ); } );
    m_pool.clear();
    const auto tearDownAll = [this]( const auto& list )
    {
        for ( const auto& component : list )
            component->tearDown( *this );
    };
    tearDownAll( m_affectors );
    tearDownAll( m_emitters );
    tearDownAll( m_behaviours );
    if ( std::exchange( m_isRendererPrepared, false ) )
        m_renderer->tearDown( *this );
    m_isPrepared = false;
}

} // namespace ParticleCore
