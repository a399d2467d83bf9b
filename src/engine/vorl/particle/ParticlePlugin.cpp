#include <vorl/base/Map.h>
#include <vorl/material/ErrorMaterial.h>
#include <vorl/material/Material.h>
#include <vorl/particle/Particle.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/resource/TextResourcePlugin.h>

namespace Vorl
{

class ParticlePlugin final : public TextResourcePlugin<Particle>
{
public:
    ParticlePlugin()
        : TextResourcePlugin( { "particle" } )
    {
    }

private:
    bool Prepare( Particle& particle, MemoryStream& file ) override
    {
        if ( !ReadTextResource( file, particle ) )
            return false;
        // It plays without any of these, but for the one that stands in for its materials.
        particle.AddDependency<Material>( cErrorParticleName );
        AddMaterials( particle );
        for ( const UtfString& name : particle.GetDefinition().listEmittedSystems() )
            particle.AddOptionalDependency( GetTypeHash<Particle>(), name.View() );
        ReportUnknownEmissions( particle );
        ReportSmallQuotas( particle );
        return true;
    }

    /// Those within its own file. Others are reported as dependencies are.
    static void ReportUnknownEmissions( const Particle& particle )
    {
        const auto& techniques = particle.GetDefinition().techniques;
        for ( const auto& technique : techniques )
            for ( const auto& emitter : technique->getEmitters() )
            {
                const UtfString& name = emitter->emits.name;
                const auto isIn = [&]( const auto& list ) {
                    return std::ranges::any_of(
                        list, [&]( const auto& each ) { return each->name == name; } );
                };
                using enum ParticleCore::ParticleKind;
                const ParticleCore::ParticleKind kind = emitter->emits.kind;
                if ( ( kind == Technique && !isIn( techniques ) ) ||
                     ( kind == Emitter && !isIn( technique->getEmitters() ) ) ||
                     ( kind == Affector && !isIn( technique->getAffectors() ) ) )
                    LogWithLocation( Message( "The particle `", particle.GetName().View(), "` emits `",
                        name.View(), "`, which does not exist" ) );
            }
    }

    /// With too small a quota an effect comes in pulses. What emitted emitters add is not foreseen.
    static void ReportSmallQuotas( const Particle& particle )
    {
        using ParticleCore::ParticleKind;
        for ( const auto& technique : particle.GetDefinition().techniques )
        {
            float wanted = 0;
            for ( const auto& emitter : technique->getEmitters() )
            {
                const auto emitsIt = [&]( const auto& other )
                { return other->emits.kind == ParticleKind::Emitter && other->emits.name == emitter->name; };
                if ( emitter->emits.kind != ParticleKind::Visual || !emitter->initiallyEnabled ||
                     std::ranges::any_of( technique->getEmitters(), emitsIt ) )
                    continue;
                const float life = ( emitter->timeToLive.min + emitter->timeToLive.max ) / 2;
                wanted +=
                    emitter->emissionRate * ( emitter->forceEmission    ? 1
                                                : emitter->duration > 0 ? std::min( life, emitter->duration )
                                                                        : life );
            }
            if ( wanted > float( technique->visualParticleQuota ) )
                LogWithLocation(
                    Message( "The particle `", particle.GetName().View(), "` emits as many as ", wanted,
                        " at once, above its `visual_particle_quota` of ", technique->visualParticleQuota ) );
        }
    }

    static void AddMaterials( Particle& particle )
    {
        FlatSet<UtfString> names;
        for ( const auto& technique : particle.GetDefinition().techniques )
            if ( technique->emitsVisualParticles() )
                names.insert( technique->materialName );
        for ( const UtfString& name : names )
            particle.AddOptionalDependency( GetTypeHash<Material>(), name.View() );
    }

    void Unload( Particle& particle ) override
    {
        particle.m_definition = {};
        particle.m_cacheCount = 0;
    }

    void OnShutdown() override
    {
        Particle::DestroyUnusedSystems();
        ForgetAll();
    }
};

static const bool s_filed = FileResourcePlugin<ParticlePlugin>();

} // namespace Vorl
