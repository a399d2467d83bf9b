// What a system does about the techniques and systems that it emits.

#include <functional>

#include <contrib/particle_core/ParticleSystem.h>
#include <contrib/particle_core/ParticleSystemManager.h>

#include <vorl/base/Map.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace ParticleCore
{

namespace
{

/// Whether one name leads to another, when a function tells those that each leads to directly.
template<class Next>
bool leadsTo( const UtfString& start, const UtfString& goal, Next next )
{
    Vorl::FlatSet<UtfString> seen;
    for ( Vector<UtfString> open{ start }; !open.empty(); )
    {
        const UtfString name = std::move( open.back() );
        open.pop_back();
        if ( name == goal )
            return true;
        if ( seen.insert( name ).second )
            for ( UtfString& each : next( name ) )
                open.push_back( std::move( each ) );
    }
    return false;
}

/// The emitters that those of a name emit.
Vector<UtfString> listEmittedBy( const ParticleTechnique& technique, const UtfString& name )
{
    Vector<UtfString> names;
    for ( const UniquePtr<ParticleEmitter>& emitter : technique.getEmitters() )
        if ( emitter->name == name && emitter->emits.kind == ParticleKind::Emitter )
            names.push_back( emitter->emits.name );
    return names;
}

} // namespace

void ParticleSystem::dropCircularEmissions()
{
    const auto emittedByTechnique = [this]( const UtfString& name )
    {
        Vector<UtfString> names;
        for ( const UniquePtr<ParticleTechnique>& technique : techniques )
            for ( const UniquePtr<ParticleEmitter>& emitter : technique->getEmitters() )
                if ( technique->name == name && emitter->emits.kind == ParticleKind::Technique )
                    names.push_back( emitter->emits.name );
        return names;
    };
    const auto emittedBySystem = []( const UtfString& name )
    {
        const auto pattern = ParticleSystemManager::instance().getSystemTemplate( name );
        return pattern ? pattern->listEmittedSystems() : Vector<UtfString>();
    };
    for ( const UniquePtr<ParticleTechnique>& technique : techniques )
        for ( const UniquePtr<ParticleEmitter>& emitter : technique->getEmitters() )
        {
            auto& [kind, name] = emitter->emits;
            emitter->emitsItself =
                kind == ParticleKind::Emitter &&
                leadsTo( name, emitter->name, std::bind_front( &listEmittedBy, std::cref( *technique ) ) );
            if ( name.empty() )
                continue;
            if ( kind == ParticleKind::Technique && leadsTo( name, technique->name, emittedByTechnique ) )
                Vorl::Assert( Vorl::Message( "PC: Technique '", technique->name.View(), "' of '",
                    m_templateName.View(), "' emits itself." ) );
            else if ( kind == ParticleKind::System && leadsTo( name, m_templateName, emittedBySystem ) )
                Vorl::Assert(
                    Vorl::Message( "PC: ParticleSystem '", m_templateName.View(), "' emits itself." ) );
            else
                continue;
            name.clear();
        }
}

std::shared_ptr<ParticleSystem> ParticleSystem::createEmittedSystem(
    const ParticleSystem& pattern, UtfStringView name )
{
    Ogre::SceneManager* const sceneManager = m_sceneManager;
    Ogre::SceneNode* const node = static_cast<Ogre::SceneNode*>( m_sceneNode.createChild() );
    const auto destroy = [this, sceneManager, node]( ParticleSystem* system )
    {
        ParticleSystemManager::instance().removeParticleSystem( system->getName(), sceneManager );
        m_sceneNode.removeAndDestroyChild( node );
    };
    const std::shared_ptr<ParticleSystem> system(
        ParticleSystemManager::instance().createParticleSystem( name, sceneManager ), destroy );
    *system = pattern;
    system->m_patternScale = pattern.scale;
    system->m_patternScaleVelocity = pattern.scaleVelocity;
    system->boundsAlwaysUpdated = true;
    system->markedForEmission = true;
    system->setSceneManager( sceneManager );
    system->setControllerEnabled( false );
    system->prepareLowCostEmitters();
    node->attachObject( system.get() );
    system->setVisible( false );
    system->prepare();
    system->update( 0 );
    return system;
}

} // namespace ParticleCore
