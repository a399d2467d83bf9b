#pragma once

#include <contrib/particle_core/SystemDefinition.h>

#include <vorl/resource/Resource.h>

namespace Vorl
{

class SerializationArchive;

/// A particle effect, from a ".particle" file and known by that file's name:
///
///     Particle
///     {
///         fade_out 1
///         technique
///         {
///             ParticleTechnique
///             {
///                 material "drop"
///                 emitter
///                 {
///                     PointEmitter
///                     {
///                         velocity "4 5"
///     ...
///
/// Loading only reads the file. The systems that play it are made when they are asked for, under OgreLock, the first
/// "cache_count" of them together. What comes back is kept for the next user, if there are not many.
class Particle final : public SelfAware<Particle, Resource>
{
public:
    explicit Particle( UtfStringView name = {} );
    ~Particle() override;

    const ParticleCore::SystemDefinition& GetDefinition() const { return m_definition; }

    /// Whether its last particles live on when its user has gone.
    bool FadesOutOnRelease() const { return m_definition.fadeOutOnRelease; }

    /// The other particles that it emits, directly or through each other, as they are loaded now.
    Vector<SharedPtr<Particle>> ListEmitted() const;

    /// A system that is prepared and stopped, and as the files say.
    ParticleCore::ParticleSystem* AcquireSystem();

    /// Takes one back; null is ignored.
    void ReleaseSystem( ParticleCore::ParticleSystem* system );

    /// Gives up what all particles have made with the rendering library and nobody uses, before that ends.
    static void DestroyUnusedSystems();

    static void Describe( TypeBuilder<Particle>& type );

private:
    friend class ParticlePlugin;
    struct Systems;

    static bool Serialize( SerializationArchive& archive, Particle& particle );

    /// Brings the template up to date, and those of the particles that it emits.
    void BuildTemplates();

    /// False when the one that it has was made for the same emitted particles.
    bool RenewTemplate();
    UniquePtr<ParticleCore::ParticleSystem> CreateSystem();

    ParticleCore::SystemDefinition m_definition;
    std::uint32_t m_cacheCount = 0;
    std::uint64_t m_createdCount = 0;
    UniquePtr<Systems> m_systems; ///< guarded by OgreLock
};

} // namespace Vorl
