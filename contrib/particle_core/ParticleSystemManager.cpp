#include <contrib/particle_core/ParticleSystemManager.h>

#include <OgreRoot.h>
#include <OgreSceneManager.h>
#include <contrib/particle_core/ParticleSystem.h>

#include <vorl/base/SingletonFactory.h>

namespace ParticleCore
{

namespace
{

struct SystemFactory final : Ogre::MovableObjectFactory
{
    const Ogre::String& getType() const override { return ParticleSystemTypeName; }

    Ogre::MovableObject* createInstanceImpl(
        const Ogre::String& name, const Ogre::NameValuePairList* ) override
    {
        return new ParticleSystem( name );
    }
};

} // namespace

ParticleSystemManager& ParticleSystemManager::instance()
{
    return *Vorl::GetSingleton<ParticleSystemManager>();
}

UniquePtr<ParticleRenderer> ParticleSystemManager::createDefaultRenderer()
{
    return ComponentRegistry<ParticleRenderer>::create( "Billboard" );
}

UniquePtr<ParticleTechnique> ParticleSystemManager::newTechnique()
{
    UniquePtr<ParticleTechnique> technique = Vorl::MakeUnique<ParticleTechnique>();
    technique->setRenderer( createDefaultRenderer() );
    return technique;
}

void ParticleSystemManager::addSystemTemplate(
    UtfStringView name, const std::shared_ptr<const ParticleSystem>& system )
{
    const std::lock_guard lock( m_mutex );
    m_templates[UtfString( name )] = system;
}

std::shared_ptr<const ParticleSystem> ParticleSystemManager::getSystemTemplate( UtfStringView name ) const
{
    const std::lock_guard lock( m_mutex );
    const auto found = m_templates.find( UtfString( name ) );
    return found != m_templates.end() ? found->second.lock() : nullptr;
}

ParticleSystem* ParticleSystemManager::createParticleSystem(
    UtfStringView name, Ogre::SceneManager* sceneManager )
{
    const Ogre::String text( name );
    const std::lock_guard lock( m_mutex );
    if ( m_systemNames.contains( UtfString( name ) ) )
        OGRE_EXCEPT( Ogre::Exception::ERR_DUPLICATE_ITEM,
            "PC: ParticleSystem with name '" + text + "' already exists.",
            "ParticleSystemManager::createParticleSystem" );
    if ( !sceneManager )
        OGRE_EXCEPT( Ogre::Exception::ERR_INVALIDPARAMS,
            "PC: ParticleSystem '" + text + "' needs a scene manager.",
            "ParticleSystemManager::createParticleSystem" );
    if ( Ogre::Root& root = Ogre::Root::getSingleton();
         !root.hasMovableObjectFactory( ParticleSystemTypeName ) )
        root.addMovableObjectFactory( Vorl::GetSingleton<SystemFactory>() );
    auto* system =
        static_cast<ParticleSystem*>( sceneManager->createMovableObject( text, ParticleSystemTypeName ) );
    system->setSceneManager( sceneManager );
    m_systemNames.emplace( name );
    return system;
}

void ParticleSystemManager::removeParticleSystem( UtfStringView name, Ogre::SceneManager* sceneManager )
{
    const Ogre::String text( name ); // the name may be the system's own
    {
        const std::lock_guard lock( m_mutex );
        m_systemNames.erase( UtfString( name ) );
    }
    if ( sceneManager->hasMovableObject( text, ParticleSystemTypeName ) )
        sceneManager->destroyMovableObject( text, ParticleSystemTypeName );
}

} // namespace ParticleCore
