#include "EffectWorlds.h"

#include <set>

#include <engine/particle/ParticleStage.h>
#include <zar/sound/SoundTest.h>

#include <platform/gpu/Work.h>
#include <vorl/sound/SoundComponents.h>
#include <vorl/sound/SoundSystem.h>

using namespace Vorl;

namespace
{

std::string MakeParticle( const std::string& velocity )
{
    return Unfold( "Particle { technique { ParticleTechnique { material drop; emitter { PointEmitter {"
                   "emission_rate 50; direction \"0 1 0\"; time_to_live 0.2; velocity " +
                   velocity + "} } } } }" );
}

void AddTorchFiles()
{
    AddFiles( { { "flame.particle", MakeParticle( "1" ) }, { "smoke.particle", MakeParticle( "2" ) },
        { "snap.wav", MakeWav( { 1000 } ) }, { "pop.wav", MakeWav( { 2000 } ) },
        { "snap.sound", Unfold( "SoundDefResource { sample_files { snap.wav } streamed 0 }" ) },
        { "pop.sound", Unfold( "SoundDefResource { sample_files { pop.wav } streamed 0 }" ) } } );
    AddBlueprints( { { "flame", "ParticleDesc { name flame }" }, { "smoke", "ParticleDesc { name smoke }" },
        { "snap", "SoundComponent { name snap; is_spacial 0 } LifeTimeDesc { time 0.1 }" },
        { "pop", "SoundComponent { name pop; is_spacial 0 } LifeTimeDesc { time 0.1 }" },
        { "torch", R"(EffectDesc {
            Effect { blueprint flame; offset "0 1 0"; always_up 1 }
            Effect { blueprint smoke; offset "0 1.5 0"; delay 0.3 }
            EffectRandom {
                Effect { blueprint snap; delay 0.4; random_delay 0.2 }
                Effect { blueprint pop; delay 0.4; random_delay 0.2 } } })" } } );
}

/// A world that is seen and heard.
struct Night
{
    Night()
    {
        AddEffectSystems( world );
        world.AddSystem<SoundSystem>();
        world.AddSystem<GraphicsSynchronizeSystem>( scene );
        renderer.SetView( "camera", { .target = studio.backend->getDrawTarget( *studio.picture, 0 ) } );
    }

    ParticleStudio& studio = ParticleStudio::Get();
    const SharedPtr<GraphicsScene> scene = MakeShared<GraphicsScene>();
    World world;
    SceneRenderer renderer{ *studio.backend, scene };
    GraphicsFrameDriver driver{ scene, renderer };
};

struct Torch : SoundTest
{
    static void SetUpTestSuite() { AddTorchFiles(); }

    Torch()
    {
        XAudio2::GetHost().Reset( { XAudio2::Drive::Hand } );
        audio.emplace( &*ParticleStudio::Get().vfs, 250 );
        EXPECT_EQ( audio->Initialize( { .soundEnabled = false } ), 0 );
        library.emplace( *audio );
        night = std::make_unique<Night>();
        World& world = night->world;
        world.AddComponent( world.CreateEntity(), CameraComponent( CameraDesc() ) );
        world.AddComponent<EarsComponent>( SpawnEntity( world, {} ) );
        onFrame = [this]
        {
            RunFrames( night->world, 1, 0.01f );
            night->driver.DrawFrame( 0.01f );
        };
    }

    Entity Light() { return SpawnFromBlueprint( night->world, "torch", { .position = { 20, 0, 0 } } ); }

    /// In one more frame.
    std::size_t CountDraws()
    {
        Gpu::Recorder recorder;
        recorder.Take(); // what the card still had to do
        Run( 1 );
        return recorder.Take().size();
    }

    std::unique_ptr<Night> night;
};

TEST_F( Torch, BurnsSmokesAndCracklesAndGoesOnInAnotherRun )
{
    const Entity torch = Light();
    EXPECT_THAT( Run( 20 ).GetSounding(), testing::IsEmpty() );
    EXPECT_EQ( CountDraws(), 1u );

    auto later = std::make_unique<Night>();
    SaveAndLoad( night->world, later->world, true );
    night = std::move( later );
    Run( 6 );
    EXPECT_EQ( CountDraws(), 1u );
    EXPECT_THAT( Run( 50 ).GetSounding(), testing::ElementsAre( testing::AnyOf( 1000, 2000 ) ) );
    EXPECT_EQ( CountDraws(), 2u );
    EXPECT_EQ( night->world.GetComponent<EffectComponent>( torch )->effects.size(), 2u );

    night->world.RemoveEntity( torch );
    Run( 3 );
    EXPECT_EQ( CountDraws(), 0u );
    EXPECT_EQ( night->world.GetEntityCount(), 2u );
}

TEST_F( Torch, EachCracklesALittleDifferently )
{
    constexpr int cTorches = 30;
    for ( int i = 0; i < cTorches; ++i )
        Light();
    EXPECT_THAT( Run( 40 ).GetSounding(), testing::IsEmpty() );
    std::set<Entity> snaps, pops;
    Samples crackles;
    for ( int frame = 0; frame < 28; ++frame )
    {
        std::ranges::copy( Run( 1 ).GetSounding(), std::back_inserter( crackles ) );
        std::ranges::copy( FindAll( night->world, "snap" ), std::inserter( snaps, snaps.end() ) );
        std::ranges::copy( FindAll( night->world, "pop" ), std::inserter( pops, pops.end() ) );
    }
    EXPECT_GT( crackles.size(), 4u );
    EXPECT_EQ( snaps.size() + pops.size(), cTorches );
    EXPECT_FALSE( snaps.empty() || pops.empty() );
}

} // namespace
