#include <contrib/particle_core/ParticleTechnique.h>

#include <contrib/particle_core/FileForm.h>
#include <contrib/particle_core/ParticleSystem.h>

namespace ParticleCore
{

static const bool s_filed = Vorl::FileTypes<ParticleTechnique, TechniqueAttributes::CameraDependencies>();

void TechniqueAttributes::CameraDependencies::Describe( Vorl::TypeBuilder<CameraDependencies>& type )
{
    addAttribute( type, "default_particle_width", &CameraDependencies::width );
    addAttribute( type, "default_particle_height", &CameraDependencies::height );
    addAttribute( type, "default_particle_depth", &CameraDependencies::depth );
}

void ParticleTechnique::Describe( Vorl::TypeBuilder<ParticleTechnique>& type )
{
    using Technique = ParticleTechnique;
    type.RestIsRunTime();
    addAttribute( type, "alias", &Technique::name );
    addAttribute( type, "enabled", &Technique::initiallyEnabled );
    addAttribute( type, "position", &Technique::ownHot, &HotRecord::position );
    addAttribute( type, "material",
        "name of a material in a `.material` file, whose program turns the particles to the camera, as "
        "`spark` of the sample game",
        &Technique::materialName );
    addAttribute( type, "visual_particle_quota", "the most particles that live at once",
        &Technique::visualParticleQuota );
    addAttribute( type, "emitted_emitter_quota", &Technique::emittedEmitterQuota );
    addAttribute( type, "emitted_technique_quota", &Technique::emittedTechniqueQuota );
    addAttribute( type, "emitted_affector_quota", &Technique::emittedAffectorQuota );
    addAttribute( type, "emitted_system_quota", &Technique::emittedSystemQuota );
    addAttribute( type, "default_particle_width", "metres, where the emitter says nothing",
        &Technique::defaultDimensions, &Vector3::x );
    addAttribute( type, "default_particle_height", &Technique::defaultDimensions, &Vector3::y );
    addAttribute( type, "default_particle_depth", &Technique::defaultDimensions, &Vector3::z );
    addAttribute( type, "camera_dependency", &Technique::cameraDependencies );
    addAttribute( type, "lod_index", "the level of detail at which it is shown, see `lod_distances`",
        &Technique::lodIndex );
    addAttribute( type, "keep_local", "its particles move along with it", &Technique::keepLocal );
    addAttribute( type, "max_velocity", "metres a second", &Technique::maxVelocity );
    addAttribute( type, "spatial_hashing_cell_dimension",
        "this and the next ones are for VelocityMatchingAffector", &Technique::spatialHashingCellDimension );
    addAttribute( type, "spatial_hashing_cell_overlap", &Technique::spatialHashingCellOverlap );
    addAttribute( type, "spatial_hashtable_size", &Technique::spatialHashTableSize );
    addAttribute( type, "spatial_hashing_update_interval", &Technique::spatialHashingInterval );
    addAttribute( type, "renderer", "a Billboard without it", &Technique::m_renderer );
    addAttribute( type, "emitter", &Technique::m_emitters );
    addAttribute( type, "affector", &Technique::m_affectors );
    addAttribute( type, "observer", &Technique::m_observers );
}

ParticleTechnique::ParticleTechnique()
    : PseudoParticle( ParticleKind::Technique )
{
}

ParticleTechnique::ParticleTechnique( const ParticleTechnique& other )
    : SelfAware()
    , PseudoParticle( other )
    , TechniqueAttributes( other )
    , m_system( other.m_system )
    , m_emitters( other.m_emitters )
    , m_affectors( other.m_affectors )
    , m_observers( other.m_observers )
    , m_renderer( other.m_renderer ? Vorl::CloneUnique( other.m_renderer ) : nullptr )
    , m_scale( other.m_scale )
    , m_scaleVelocity( other.m_scaleVelocity )
{
}

ParticleTechnique::~ParticleTechnique()
{
    tearDown();
}

std::size_t ParticleTechnique::getLiveParticleCount() const
{
    std::size_t count = m_pool.getLiveCount();
    m_pool.techniques.visitLive(
        [&]( const ParticleTechnique& emitted ) { count += emitted.getLiveParticleCount(); } );
    return count;
}

Vector3 ParticleTechnique::worldPosition() const
{
    if ( markedForEmission || !m_system )
        return hot->position;
    return m_system->worldPosition() + RotateVector( m_system->worldOrientation(), hot->position * m_scale );
}

Vector3 ParticleTechnique::getDefaultDimensions() const
{
    const auto at = [this]( float value, const Vorl::SharedPtr<const CameraDependency>& dependency )
    {
        if ( dependency )
            dependency->affect( value, m_cameraDistanceSquared );
        return value;
    };
    return { at( defaultDimensions.x, cameraDependencies.width ),
        at( defaultDimensions.y, cameraDependencies.height ),
        at( defaultDimensions.z, cameraDependencies.depth ) };
}

void ParticleTechnique::start()
{
    prepare();
    m_previousPosition = m_latestPosition = worldPosition();
    m_orientation = m_system->worldOrientation();
    if ( m_renderer )
        m_renderer->onStart();
    for ( const UniquePtr<ParticleObserver>& observer : m_observers )
        observer->onStart();
    visitOwnComponents( []( auto& component ) { component.onStart(); } );
    m_pool.emitters.visitLive( []( ParticleEmitter& emitted ) { emitted.onStart(); } );
    m_pool.techniques.visitLive( []( ParticleTechnique& emitted ) { emitted.start(); } );
    m_pool.affectors.visitLive( []( ParticleAffector& emitted ) { emitted.onStart(); } );
    m_pool.systems.visitLive( []( ParticleSystem& emitted ) { emitted.start(); } );
    enabled = initiallyEnabled;
    m_missedTime = 0;
}

void ParticleTechnique::stop()
{
    if ( m_renderer )
        m_renderer->onStop();
    for ( const UniquePtr<ParticleObserver>& observer : m_observers )
        observer->onStop();
    visitOwnComponents( []( auto& component ) { component.onStop(); } );
    m_pool.emitters.visitLive( []( ParticleEmitter& emitted ) { emitted.onStop(); } );
    m_pool.affectors.visitLive( []( ParticleAffector& emitted ) { emitted.onStop(); } );
    // Techniques and systems stop as they expire.
    m_pool.visitLive(
        [this]( Particle& particle )
        {
            if ( !std::exchange( particle.expired, true ) )
                expire( particle, 0 );
        } );
    m_pool.returnExpired();
    if ( m_hash )
        m_hash->clear();
    m_worldBox = {};
}

void ParticleTechnique::resume()
{
    visitOwnComponents( []( auto& component ) { component.onResume(); } );
    m_pool.emitters.visitLive( []( ParticleEmitter& emitted ) { emitted.onResume(); } );
    m_pool.techniques.visitLive( []( ParticleTechnique& emitted ) { emitted.resume(); } );
    m_pool.affectors.visitLive( []( ParticleAffector& emitted ) { emitted.onResume(); } );
    m_pool.systems.visitLive( []( ParticleSystem& emitted ) { emitted.resume(); } );
}

void ParticleTechnique::prepareForEmission()
{
    PseudoParticle::prepareForEmission();
    start();
}

void ParticleTechnique::prepareForExpiration( ParticleTechnique& technique, float seconds )
{
    PseudoParticle::prepareForExpiration( technique, seconds );
    stop();
}

void ParticleTechnique::setScale( const Vector3& scale )
{
    if ( std::exchange( m_scale, scale ) == scale )
        return;
    for ( const UniquePtr<ParticleEmitter>& emitter : m_emitters )
        emitter->onRescale( scale );
    for ( const UniquePtr<ParticleAffector>& affector : m_affectors )
        affector->onRescale( scale );
    if ( m_renderer )
        m_renderer->onRescale( scale );
    for ( const UniquePtr<ParticleObserver>& observer : m_observers )
        observer->onRescale( scale );
    m_pool.techniques.visitAll( [&]( ParticleTechnique& emitted ) { emitted.setScale( scale ); } );
    m_pool.systems.visitAll( [&]( ParticleSystem& emitted ) { emitted.inheritScale( scale ); } );
}

void ParticleTechnique::setScaleVelocity( float scaleVelocity )
{
    if ( std::exchange( m_scaleVelocity, scaleVelocity ) == scaleVelocity )
        return;
    m_pool.techniques.visitAll(
        [&]( ParticleTechnique& emitted ) { emitted.setScaleVelocity( scaleVelocity ); } );
    m_pool.systems.visitAll(
        [&]( ParticleSystem& emitted ) { emitted.inheritScaleVelocity( scaleVelocity ); } );
}

void ParticleTechnique::onAttached( Ogre::Node* node, bool isTagPoint )
{
    if ( m_isRendererPrepared )
        m_renderer->onAttached( node, isTagPoint );
    m_pool.techniques.visitAll(
        [&]( ParticleTechnique& emitted ) { emitted.onAttached( node, isTagPoint ); } );
}

void ParticleTechnique::onCamera( const CameraInfo& camera )
{
    m_camera = camera;
    if ( m_isRendererPrepared )
        m_renderer->onCamera( camera );
    m_pool.techniques.visitLive( [&]( ParticleTechnique& emitted ) { emitted.onCamera( camera ); } );
    m_pool.systems.visitLive( [&]( ParticleSystem& emitted ) { emitted.notifyCamera( camera ); } );
}

void ParticleTechnique::queueForRendering( RenderList& list, bool extra )
{
    if ( !enabled && !m_system->smoothLod )
        return;
    if ( m_isRendererPrepared )
        m_renderer->queueForRendering( list, *this, extra );
    m_pool.techniques.visitLive(
        [&]( ParticleTechnique& emitted ) { emitted.queueForRendering( list, extra ); } );
    m_pool.systems.visitLive( [&]( ParticleSystem& emitted ) { emitted.queueForRendering( list, extra ); } );
}

std::span<const ParticleTechnique::SortKey> ParticleTechnique::sortParticles() const
{
    thread_local Vector<SortKey> keys;
    keys.clear();
    const bool isByDirection = m_renderer->sortMode() == ParticleRenderer::SortMode::Direction;
    for ( const VisualParticle& particle : m_pool.getVisualParticles() )
    {
        const Vector3 offset = particle.hot->position - m_camera->position;
        const float depth = Dot( offset, isByDirection ? m_camera->direction : offset );
        keys.push_back( { std::isnan( depth ) ? 0 : -depth, std::uint32_t( keys.size() ) } );
    }
    std::sort( keys.data(), keys.data() + keys.size(), []( SortKey a, SortKey b ) { return a.key < b.key; } );
    return { keys.data(), keys.size() };
}

} // namespace ParticleCore
