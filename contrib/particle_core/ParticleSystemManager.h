#pragma once

#include <mutex>

#include <contrib/particle_core/ComponentRegistry.h>
#include <contrib/particle_core/ParticleTechnique.h>

#include <vorl/base/Map.h>

namespace Ogre
{
class SceneManager;
}

namespace ParticleCore
{

/// Knows the templates that systems can emit, and makes named systems in scene managers. Components are made by
/// their ComponentRegistry. It guards its own tables; the rendering library's are the caller's to guard.
class ParticleSystemManager
{
public:
    static ParticleSystemManager& instance();

    /// A "Billboard"; throws when no module has filed one.
    static UniquePtr<ParticleRenderer> createDefaultRenderer();

    /// An empty one with that renderer.
    static UniquePtr<ParticleTechnique> newTechnique();

    /// It is known for as long as it lives, or until another one takes its name.
    void addSystemTemplate( UtfStringView name, const std::shared_ptr<const ParticleSystem>& system );

    /// Null when there is none.
    std::shared_ptr<const ParticleSystem> getSystemTemplate( UtfStringView name ) const;

    /// An empty system that the scene manager owns. Throws Ogre::ItemIdentityException when the name is taken.
    ParticleSystem* createParticleSystem( UtfStringView name, Ogre::SceneManager* sceneManager );

    /// Destroys the one of that name, if the scene manager has it.
    void removeParticleSystem( UtfStringView name, Ogre::SceneManager* sceneManager );

private:
    mutable std::mutex
        m_mutex; ///< never held while a system is destroyed, as that removes those that it emits
    Vorl::Map<UtfString, std::weak_ptr<const ParticleSystem>> m_templates;
    Vorl::FlatSet<UtfString> m_systemNames;
};

} // namespace ParticleCore
