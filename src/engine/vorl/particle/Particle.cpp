#include <vorl/particle/Particle.h>

#include <OgreRoot.h>
#include <contrib/ogre/lock/OgreLock.h>
#include <contrib/particle_core/Keywords.h>
#include <contrib/particle_core/ParticleSystem.h>
#include <contrib/particle_core/ParticleSystemManager.h>

#include <vorl/base/SingletonFactory.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

using ParticleCore::ParticleSystem;

struct Particle::Systems
{
    std::shared_ptr<Ogre::SceneManager> sceneManager; ///< only those that emit systems need it
    std::shared_ptr<ParticleSystem> templateSystem;
    Vector<std::weak_ptr<Particle>> emitted; ///< when the template was made
    Vector<UniquePtr<ParticleSystem>> free;
    Vector<UniquePtr<ParticleSystem>> inUse; ///< those that were made from the template as it is
    std::size_t userCount = 0;
    bool isCacheFilled = false;
};

namespace
{

constexpr std::uint32_t cMaxCacheCount = 10000;

/// So many free ones are kept, as bursts come again and again; but fewer if they have many particles.
constexpr std::size_t cMostKeptSystems = 128;
constexpr std::size_t cMostKeptParticles = 64000;

/// What all particles share; guarded by OgreLock.
struct BuiltParticles
{
    FlatSet<Particle*> particles;
    std::weak_ptr<Ogre::SceneManager> sceneManager;
};

std::shared_ptr<Ogre::SceneManager> GetSceneManager()
{
    std::weak_ptr<Ogre::SceneManager>& shared = GetSingleton<BuiltParticles>()->sceneManager;
    std::shared_ptr<Ogre::SceneManager> manager = shared.lock();
    if ( !manager )
        shared = manager = { Ogre::Root::getSingleton().createSceneManager(),
            []( Ogre::SceneManager* unused ) { Ogre::Root::getSingleton().destroySceneManager( unused ); } };
    return manager;
}

/// How many particles it has room for, with all that it can emit.
std::size_t CountRoom( const ParticleSystem& system );

std::size_t CountRoom( const ParticleCore::ParticleTechnique& technique )
{
    const ParticleCore::ParticlePool& pool = technique.getPool();
    std::size_t room = pool.size();
    pool.techniques.visitAll( [&]( const auto& emitted ) { room += CountRoom( emitted ); } );
    pool.systems.visitAll( [&]( const auto& emitted ) { room += CountRoom( emitted ); } );
    return room;
}

std::size_t CountRoom( const ParticleSystem& system )
{
    std::size_t room = 0;
    for ( const auto& technique : system.getTechniques() )
        room += CountRoom( *technique );
    return room;
}

const bool s_filed = FileTypes<Particle>();

} // namespace

bool Particle::Serialize( SerializationArchive& archive, Particle& particle )
{
    archive.Serialize( ParticleCore::Key( "cache_count" ).name, particle.m_cacheCount );
    archive.SerializeFields(
        *GetTypeRegistry().GetType<ParticleCore::SystemDefinition>(), &particle.m_definition );
    if ( particle.m_cacheCount > cMaxCacheCount )
        archive.Fail( Message( "`cache_count` is above ", cMaxCacheCount ).View() );
    if ( archive.IsLoading() )
        for ( const auto& technique : particle.m_definition.techniques )
            technique->limitQuotas();
    return false; // the archive goes on, and so tells of the keys that are left over
}

void Particle::Describe( TypeBuilder<Particle>& type )
{
    type.Serializer<&Serialize>();
}

Particle::Particle( UtfStringView name )
    : SelfAware( name )
{
}

Particle::~Particle()
{
    if ( !m_systems )
        return;
    const OgreLock lock;
    GetSingleton<BuiltParticles>()->particles.erase( this );
    m_systems.reset();
}

void Particle::DestroyUnusedSystems()
{
    const OgreLock lock;
    FlatSet<Particle*>& built = GetSingleton<BuiltParticles>()->particles;
    for ( Particle* particle : std::exchange( built, {} ) )
        if ( particle->m_systems->userCount > 0 )
        {
            particle->m_systems->free.clear();
            built.insert( particle );
        }
        else
            particle->m_systems.reset();
}

Vector<SharedPtr<Particle>> Particle::ListEmitted() const
{
    Vector<SharedPtr<Particle>> emitted;
    const auto addThoseOf = [&]( const Particle& emitting )
    {
        for ( const UtfString& name : emitting.m_definition.listEmittedSystems() )
        {
            const auto found = std::static_pointer_cast<Particle>(
                ResourceManager::Instance()->FindResource( name.View(), GetTypeHash() ) );
            if ( found && found.get() != this && found->IsLoaded() && !std::ranges::count( emitted, found ) )
                emitted.push_back( found );
        }
    };
    addThoseOf( *this );
    for ( std::size_t next = 0; next < emitted.size(); ++next )
        addThoseOf( *emitted[next] );
    return emitted;
}

bool Particle::RenewTemplate()
{
    const Vector<SharedPtr<Particle>> emitted = ListEmitted();
    if ( m_systems && std::ranges::equal( m_systems->emitted, emitted, {}, &std::weak_ptr<Particle>::lock ) )
        return false;
    const auto pattern = std::make_shared<ParticleSystem>( GetName().c_str() );
    pattern->assign( m_definition );
    pattern->setTemplateName( GetName() );
    if ( GetState() != ResourceState::Replaced )
        ParticleCore::ParticleSystemManager::instance().addSystemTemplate( GetName(), pattern );
    if ( !m_systems )
    {
        m_systems = MakeUnique<Systems>();
        GetSingleton<BuiltParticles>()->particles.insert( this );
    }

    Systems& systems = *m_systems;
    systems.templateSystem = pattern;
    systems.emitted.assign( emitted.begin(), emitted.end() );
    if ( !m_definition.listEmittedSystems().empty() )
        systems.sceneManager = GetSceneManager();

    // The cached copies are out of date. Those in use are left to their users, and destroyed when they come back.
    for ( UniquePtr<ParticleSystem>& used : systems.inUse )
        std::ignore = used.release();
    systems.inUse.clear();
    systems.free.clear();
    systems.isCacheFilled = false;
    return true;
}

void Particle::BuildTemplates()
{
    const Vector<SharedPtr<Particle>> emitted = ListEmitted();
    Vector<Particle*> renewed;
    if ( RenewTemplate() )
        renewed.push_back( this );
    for ( const SharedPtr<Particle>& other : emitted )
        if ( other->RenewTemplate() )
            renewed.push_back( other.get() );
    // A circle is cut as far from this one as can be.
    for ( ; !renewed.empty(); renewed.pop_back() )
        renewed.back()->m_systems->templateSystem->dropCircularEmissions();
}

UniquePtr<ParticleSystem> Particle::CreateSystem()
{
    const Message name( GetName().View(), '_', m_createdCount++, "##", static_cast<const void*>( this ) );
    auto system = MakeUnique<ParticleSystem>( Ogre::String( name ) );
    *system = *m_systems->templateSystem;
    system->setSceneManager( m_systems->sceneManager.get() );
    system->prepareLowCostEmitters();
    system->setCastShadows( false );
    system->setControllerEnabled( false );
    system->boundsAlwaysUpdated = true;
    system->_notifyManager( m_systems->sceneManager.get() );
    system->prepare();
    system->attachToSceneNode();
    system->update( 0 );
    return system;
}

ParticleSystem* Particle::AcquireSystem()
{
    const OgreLock lock;
    BuildTemplates();
    Systems& systems = *m_systems;
    if ( !std::exchange( systems.isCacheFilled, true ) )
        while ( systems.free.size() < m_cacheCount )
            systems.free.push_back( CreateSystem() );

    ++systems.userCount;
    if ( systems.free.empty() )
        return systems.inUse.emplace_back( CreateSystem() ).get();
    ParticleSystem* const system = systems.inUse.emplace_back( std::move( systems.free.back() ) ).get();
    systems.free.pop_back();
    system->refreshMaterials();
    return system;
}

void Particle::ReleaseSystem( ParticleSystem* system )
{
    if ( !system )
        return;
    const OgreLock lock;
    Systems& systems = *m_systems;
    --systems.userCount;
    const auto place = std::ranges::find( systems.inUse, system, &UniquePtr<ParticleSystem>::get );
    if ( place == systems.inUse.end() )
        return UniquePtr<ParticleSystem>( system ).reset();

    std::iter_swap( place, systems.inUse.end() - 1 );
    UniquePtr<ParticleSystem> returned = std::move( systems.inUse.back() );
    systems.inUse.pop_back();
    if ( systems.free.size() >= m_cacheCount &&
         systems.free.size() >= std::clamp<std::size_t>( cMostKeptParticles / ( CountRoom( *returned ) + 1 ),
                                    1, cMostKeptSystems ) )
        return;
    system->stop();
    system->removeListeners(); // who gets it next has others
    system->setScale( m_definition.scale );
    system->setScaleVelocity( m_definition.scaleVelocity );
    system->setEmissionMultiplier( 1 );
    systems.free.push_back( std::move( returned ) );
}

} // namespace Vorl
