#pragma once

#include <contrib/particle_core/Affectors.h>
#include <contrib/particle_core/Emitters.h>
#include <contrib/particle_core/ParticleSystem.h>
#include <contrib/particle_core/ParticleSystemManager.h>
#include <gmock/gmock.h>
#include <support/ReportRecorder.h>

#include <vorl/reflection/TypeBuilder.h>

using namespace ParticleCore;
using Vorl::MakeUnique;

/// Shows nothing, but notes the heights of the particles that it is given.
struct Billboard final : Vorl::SelfAware<Billboard, ParticleRenderer>
{
    void queueForRendering( RenderList& list, ParticleTechnique& technique, bool ) override
    {
        heights.clear();
        technique.visitInDrawingOrder(
            [&]( const Particle& particle ) { heights.push_back( particle.hot->position.y ); } );
        if ( !heights.empty() )
            list.push_back( { nullptr, renderQueueGroup } );
    }

    static void Describe( Vorl::TypeBuilder<Billboard>& type ) { type.Base<ParticleRenderer>(); }

    std::vector<float> heights;
};

inline const bool g_billboardFiled = Vorl::FileTypes<Billboard>();

/// A system with one technique, whose emitter sends a particle a second upwards that lives for three.
struct ParticleTest
    : testing::Test
    , ParticleSystemListener
{
    ParticleTest()
    {
        system.addListener( *this );
        system.attachToSceneNode();
    }

    static ParticleTechnique& AddTechnique( ParticleSystem& target, const char* name = "" )
    {
        Vorl::GetTypeRegistrar().RunAll( Vorl::GetTypeRegistry() );
        ParticleTechnique& added = target.addTechnique( ParticleSystemManager::newTechnique() );
        added.name = name;
        added.defaultDimensions = Vector3( 1 );
        return added;
    }

    static ParticleEmitter& AddEmitter( ParticleTechnique& target, ParticleEmitter::Emits emits = {} )
    {
        ParticleEmitter& added = target.addEmitter( MakeUnique<PointEmitter>() );
        added.emissionRate = 1;
        added.emits = emits;
        return added;
    }

    void Run( int steps, float seconds = 1 )
    {
        if ( !std::exchange( isStarted, true ) )
            system.start();
        while ( steps-- )
            system.update( seconds );
    }

    /// Of the visual particles, from the lowest up.
    std::vector<float> GetHeights() const
    {
        std::vector<float> heights;
        for ( const Particle& particle : technique.getPool().getVisualParticles() )
            heights.push_back( particle.hot->position.y );
        std::ranges::sort( heights );
        return heights;
    }

    void handleEvent( ParticleSystem*, const ParticleSystemEvent& event ) override
    {
        events.push_back( event.code );
    }

    ReportRecorder reports;
    std::vector<int> events;
    bool isStarted = false;
    ParticleSystem system{ "test" };
    ParticleTechnique& technique = AddTechnique( system );
    ParticleEmitter& emitter = AddEmitter( technique );
};
