#pragma once

#include <optional>

#include <contrib/particle_core/Components.h>
#include <contrib/particle_core/ParticlePool.h>
#include <contrib/particle_core/SpatialHashTable.h>

#include <vorl/base/ListenerList.h>
#include <vorl/math/Aabb.h>

namespace ParticleCore
{

/// What a file says of a technique, beside its components.
struct TechniqueAttributes
{
    /// For the default dimensions.
    struct CameraDependencies
    {
        Vorl::SharedPtr<const CameraDependency> width, height, depth;

        static void Describe( Vorl::TypeBuilder<CameraDependencies>& type );
    };

    /// No quota, and no size of the spatial hash, is larger.
    static constexpr std::uint32_t cMaxQuota = 65535;
    static constexpr float cNoMaxVelocity = 9999;

    UtfString name;
    UtfString materialName = "BaseWhite";
    std::uint32_t visualParticleQuota = 500;
    std::uint32_t emittedEmitterQuota = 50;
    std::uint32_t emittedTechniqueQuota = 10;
    std::uint32_t emittedAffectorQuota = 10;
    std::uint32_t emittedSystemQuota = 10;
    Vector3 defaultDimensions{ 50, 50, 50 };
    CameraDependencies cameraDependencies;
    std::uint16_t lodIndex = 0; ///< the level of detail at which it is enabled
    bool keepLocal = false;     ///< its particles move along with it
    float maxVelocity = cNoMaxVelocity;
    std::uint16_t spatialHashingCellDimension = 15;
    std::uint16_t spatialHashingCellOverlap = 0;
    std::uint32_t spatialHashTableSize = 50;
    float spatialHashingInterval = 0; ///< 0 fills it in every step
};

/// One layer of a particle system: emitters that make particles, affectors that shape them, observers that watch
/// them, and a renderer that shows them with a material.
///
///     ParticleTechnique& sparks = system.addTechnique( ParticleSystemManager::instance().newTechnique() );
///     sparks.addEmitter( MakeUnique<PointEmitter>() ).emissionRate = 200;
///     sparks.addAffector( MakeUnique<ForceAffector>() ).force = { 0, -9.8f, 0 };
///
/// It is a particle itself, so that others can emit it. A copy has its attributes and copies of its emitters,
/// affectors, observers and renderer.
class ParticleTechnique final
    : public Vorl::SelfAware<ParticleTechnique>
    , public PseudoParticle
    , public TechniqueAttributes
{
public:
    ParticleTechnique();
    ParticleTechnique( const ParticleTechnique& other );
    ParticleTechnique& operator=( const ParticleTechnique& ) = delete;
    ~ParticleTechnique() override;

    // Components. They count from the next step on.

    template<class T>
    T& addEmitter( UniquePtr<T> emitter )
    {
        return add( m_emitters, std::move( emitter ) );
    }

    template<class T>
    T& addAffector( UniquePtr<T> affector )
    {
        return add( m_affectors, std::move( affector ) );
    }

    template<class T>
    T& addObserver( UniquePtr<T> observer )
    {
        return add( m_observers, std::move( observer ) );
    }

    /// The particles that are made from now on get a copy.
    template<class T>
    T& addBehaviourTemplate( UniquePtr<T> behaviour )
    {
        return add( m_behaviours, std::move( behaviour ) );
    }

    template<class T>
    T& addExtern( UniquePtr<T> component )
    {
        return add( m_externs, std::move( component ) );
    }

    void addListener( TechniqueListener& listener ) { m_listeners.Add( listener ); }

    void removeListeners()
    {
        m_listeners.Call( [this]( TechniqueListener& listener ) { m_listeners.Remove( listener ); } );
    }

    void setRenderer( UniquePtr<ParticleRenderer> renderer );

    ParticleRenderer* getRenderer() const { return m_renderer.get(); }

    const ComponentList<ParticleEmitter>& getEmitters() const { return m_emitters; }

    const ComponentList<ParticleAffector>& getAffectors() const { return m_affectors; }

    bool emitsVisualParticles() const;
    bool hasLowCostEmitters() const;

    /// Reports those that are too large. Preparing it does that too.
    void limitQuotas();

    /// Has its renderer, and those of all that it can emit, look their materials up again.
    void refreshMaterials();

    // For components

    ParticleSystem* getParentSystem() const { return m_system; }

    const ParticlePool& getPool() const { return m_pool; }

    /// With those of the techniques that it has emitted.
    std::size_t getLiveParticleCount() const;

    Vector3 worldPosition() const;

    /// As of the start of the step.
    const Vector3& getLatestPosition() const { return m_latestPosition; }

    /// Scales an offset and turns it with the system.
    Vector3 toWorldOffset( const Vector3& offset ) const
    {
        return RotateVector( m_orientation, offset * m_scale );
    }

    const Vector3& getScale() const { return m_scale; }

    /// As the camera's distance makes them.
    Vector3 getDefaultDimensions() const;

    /// Null unless an affector reads it. It is as old as its last filling: some of its particles may have expired.
    const SpatialHashTable<Particle*>* getSpatialHashTable() const { return m_hash ? &*m_hash : nullptr; }

    /// Calls a function with each living visual particle; from the back to the front if the renderer sorts.
    template<class Function>
    void visitInDrawingOrder( Function function )
    {
        const std::span<const VisualParticle> particles = m_pool.getVisualParticles();
        if ( m_renderer->sorting && m_camera )
            for ( const SortKey& key : sortParticles() )
                function( particles[key.index] );
        else
            for ( const VisualParticle& particle : particles )
                function( particle );
    }

    // For its system

    void setParentSystem( ParticleSystem* system ) { m_system = system; }

    /// Marks the emitters, affectors and techniques that its emitters emit.
    void markEmittedComponents();

    /// Makes whatever is missing for it to run. What it can emit is made now, and so no step allocates.
    void prepare();
    void tearDown();
    void start();
    void stop();
    void resume();
    void setScale( const Vector3& scale );
    void setScaleVelocity( float scaleVelocity );
    void onAttached( Ogre::Node* node, bool isTagPoint );
    void onCamera( const CameraInfo& camera );

    void setCameraDistanceSquared( float distance ) { m_cameraDistanceSquared = distance; }

    void queueForRendering( RenderList& list, bool extra );

    /// Asks the next step for a box.
    void clearBounds();

    /// That around some of its visual particles, and those of what it has emitted.
    const Vorl::Math::Aabb& getWorldBox() const { return m_worldBox; }

    /// One step. Without affectors, particles only move and age.
    void update( float seconds, bool affectorsOn );

    /// So many, as far as the pool has them, spread over a step.
    void emit( ParticleEmitter& emitter, std::uint32_t requested, float seconds );

    void prepareForEmission() override;
    void prepareForExpiration( ParticleTechnique& technique, float seconds ) override;

    static constexpr bool cCopiesByHand = true;
    static void Describe( Vorl::TypeBuilder<ParticleTechnique>& type );

private:
    struct SortKey
    {
        float key;
        std::uint32_t index;
    };

    template<class Base, class T>
    T& add( ComponentList<Base>& list, UniquePtr<T> component )
    {
        T& added = *component;
        list.push_back( std::move( component ) );
        m_isPrepared = false;
        return added;
    }

    /// Those of the emitters and affectors that are no patterns.
    template<class Function>
    void visitOwnComponents( Function function );

    /// Its own, and those that it has emitted.
    template<class Function>
    void visitEnabledAffectors( Function function );

    // ParticleTechniquePreparation.cpp
    void fillPools();
    void fillSystemPool();

    // ParticleTechniqueUpdate.cpp
    void step( float seconds, bool affectorsOn );

    /// It is back at its level of detail, and looks as if it had never been away.
    void catchUp( float seconds, bool affectorsOn );
    void measureDisplacements();
    void preProcess( float seconds );
    void affect( float seconds );

    /// Around some of the visual particles, other ones in each step. The system's box gathers them.
    void measureBox();

    /// Moves and ages all particles, and answers how many have expired.
    std::size_t advance( float seconds, bool affectorsOn );
    void moveAlong( Particle& particle ) const;
    void stepEmitted( Particle& particle, float seconds, bool affectorsOn );
    void expire( Particle& particle, float seconds );
    void fillSpatialHash( float seconds );
    void postProcess( float seconds );
    std::span<const SortKey> sortParticles() const;

    ParticleSystem* m_system = nullptr;
    ComponentList<ParticleEmitter> m_emitters;
    ComponentList<ParticleAffector> m_affectors;
    ComponentList<ParticleObserver> m_observers;
    ComponentList<ParticleBehaviour> m_behaviours;
    ComponentList<ParticleExtern> m_externs;
    UniquePtr<ParticleRenderer> m_renderer;
    Vorl::ListenerList<TechniqueListener> m_listeners;
    ParticlePool m_pool;
    std::optional<SpatialHashTable<Particle*>> m_hash;
    float m_hashTimeLeft = 0;
    float m_missedTime = 0; ///< at another level of detail
    bool m_isPrepared = false;
    bool m_isRendererPrepared = false;

    Vector3 m_scale{ 1, 1, 1 };
    float m_scaleVelocity = 1;
    std::optional<CameraInfo> m_camera; ///< the last one that saw it
    float m_cameraDistanceSquared = 0;
    Vorl::Math::Aabb m_worldBox;
    bool m_isBoxWanted = false;
    std::size_t m_boxCount = 0; ///< of the boxes that have been measured

    // Of the step under way
    Vector3 m_latestPosition;
    Vector3 m_previousPosition;
    Quaternion m_orientation;
    Vector<Particle*> m_affected;        ///< unless all are
    Vector<Particle*> m_affectedLowCost; ///< those that have left out the step before
    bool m_hasAged = false; ///< the visual particles; what is emitted now comes too late for that
};

template<class Function>
void ParticleTechnique::visitOwnComponents( Function function )
{
    for ( const UniquePtr<ParticleEmitter>& emitter : m_emitters )
        if ( !emitter->markedForEmission )
            function( *emitter );
    for ( const UniquePtr<ParticleAffector>& affector : m_affectors )
        if ( !affector->markedForEmission )
            function( *affector );
}

template<class Function>
void ParticleTechnique::visitEnabledAffectors( Function function )
{
    const auto visit = [&]( ParticleAffector& affector )
    {
        if ( affector.enabled )
            function( affector );
    };
    for ( const UniquePtr<ParticleAffector>& affector : m_affectors )
        if ( !affector->markedForEmission )
            visit( *affector );
    m_pool.affectors.visitLive( visit );
}

} // namespace ParticleCore
