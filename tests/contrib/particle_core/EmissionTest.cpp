#include "ParticleTest.h"

#include <OgreLogManager.h>
#include <OgreRoot.h>
#include <OgreSceneManager.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

/// It outlives the system of the test.
struct Library
{
    Library() { log.createLog( "", true, false, true ); }

    Ogre::LogManager log;
    std::unique_ptr<Ogre::Root> root;
};

struct EmissionTest
    : Library
    , ParticleTest
{
    EmissionTest()
    {
        root = std::make_unique<Ogre::Root>( "", "", "" );
        system.setSceneManager( scene = root->createSceneManager() );
        emitter.forceEmission = true;
    }

    std::shared_ptr<ParticleSystem> AddTemplate( const char* name, ParticleEmitter::Emits emits = {} )
    {
        const auto pattern = std::make_shared<ParticleSystem>( name );
        pattern->setTemplateName( name );
        AddEmitter( AddTechnique( *pattern ), emits );
        ParticleSystemManager::instance().addSystemTemplate( name, pattern );
        return pattern;
    }

    std::size_t CountQueued()
    {
        RenderList list;
        system.queueForRendering( list, false );
        return list.size();
    }

    Ogre::SceneManager* scene;
};

} // namespace

TEST_F( EmissionTest, EmittedEmittersLeaveATrailAndEnd )
{
    emitter.emits = { ParticleKind::Emitter, "trail" };
    ParticleEmitter& trail = AddEmitter( technique );
    trail.name = "trail";
    trail.velocity = { 0 };
    trail.timeToLive = { 99 };
    Run( 6 );
    EXPECT_THAT( GetHeights(), ElementsAre( 0, 0, 1 ) );
    EXPECT_EQ( technique.getPool().emitters.size(), 50u );
    EXPECT_EQ( technique.getPool().emitters.getLiveCount(), 0u );
}

TEST_F( EmissionTest, WhatAnEmittedEmitterLeavesDoesNotFollowTheNextOne )
{
    emitter.emits = { ParticleKind::Emitter, "glow" };
    emitter.timeToLive = { 2 };
    emitter.repeatDelay = 4;
    ParticleEmitter& glow = AddEmitter( technique );
    glow.name = "glow";
    glow.velocity = { 0 };
    glow.timeToLive = { 99 };
    glow.forceEmission = glow.keepLocal = true;
    Run( 4 );
    const std::vector<float> left = GetHeights();
    EXPECT_THAT( left, ElementsAre( testing::Gt( 0 ) ) );
    Run( 4 );
    EXPECT_EQ( GetHeights(), std::vector( 2, left[0] ) );
}

TEST_F( EmissionTest, NothingOfALongTimeIsLeftOver )
{
    emitter.forceEmission = false;
    emitter.emits = { ParticleKind::Emitter, "trail" };
    ParticleEmitter& trail = AddEmitter( technique );
    trail.name = "trail";
    trail.emissionRate = 20;
    trail.timeToLive = { 0.5f };
    Run( 1, 0.02f );
    system.advance( 60 );
    EXPECT_GT( GetHeights().size(), 10u );
    for ( const Particle& particle : technique.getPool().getVisualParticles() )
        EXPECT_LE( particle.hot->timeToLive, 0.5f );
}

TEST_F( EmissionTest, AChainOfEmittersEndsWhenItFadesOut )
{
    emitter.emits = { ParticleKind::Emitter, "hen" };
    AddEmitter( technique, { ParticleKind::Emitter, "egg" } ).name = "hen";
    AddEmitter( technique, { ParticleKind::Emitter, "hen" } ).name = "egg";
    Run( 9 );
    EXPECT_GT( technique.getPool().emitters.getLiveCount(), 1u );
    system.fadeOut();
    Run( 5 );
    EXPECT_EQ( system.getState(), SystemState::stopped );
}

TEST_F( EmissionTest, AnEmittedAffectorActsForAsLongAsItLives )
{
    emitter.timeToLive = { 99 };
    ParticleEmitter& gusts = AddEmitter( technique, { ParticleKind::Affector, "gust" } );
    gusts.forceEmission = true;
    auto& gust = technique.addAffector( MakeUnique<ForceAffector>() );
    gust.name = "gust";
    gust.force = { 1, 0, 0 };
    Run( 9 );
    EXPECT_EQ( technique.getPool().getVisualParticles()[0].hot->direction.x, 4 );
}

TEST_F( EmissionTest, EmittedTechniquesAndSystemsAreSteppedAndDrawn )
{
    const auto sparks = AddTemplate( "sparks" );
    emitter.emits = { ParticleKind::System, "sparks" };
    AddEmitter( technique, { ParticleKind::System, "sparks" } ).forceEmission = true;
    AddEmitter( technique, { ParticleKind::Technique, "smoke" } ).forceEmission = true;
    AddEmitter( AddTechnique( system, "smoke" ) );
    system.getParentNode()->setPosition( 0, 10, 0 );
    Run( 3 );
    EXPECT_EQ( CountQueued(), 3u );
    technique.getPool().systems.visitLive(
        []( const ParticleSystem& emitted ) {
            EXPECT_EQ(
                emitted.getTechniques()[0]->getPool().getVisualParticles().back().hot->position.y, 11 );
        } );
    Run( 1 );
    EXPECT_EQ( CountQueued(), 0u );

    EXPECT_EQ( system.getParentNode()->numChildren(), 10 );
    technique.tearDown();
    EXPECT_EQ( system.getParentNode()->numChildren(), 0 );
    EXPECT_TRUE( scene->getMovableObjects( ParticleSystemTypeName ).empty() );
}

TEST_F( EmissionTest, EmittedSystemsGrowWithTheirOwner )
{
    const auto sparks = AddTemplate( "sparks" );
    sparks->setScale( Vector3( 2 ) );
    sparks->setScaleVelocity( 3 );
    emitter.emits = { ParticleKind::System, "sparks" };
    system.setScale( Vector3( 5 ) );
    for ( const float speed : { 1, 7 } )
    {
        system.setScaleVelocity( speed );
        Run( 1 );
        technique.getPool().systems.visitAll(
            [&]( const ParticleSystem& emitted )
            {
                EXPECT_EQ( emitted.getTechniques()[0]->getScale(), Vector3( 10 ) );
                EXPECT_EQ( emitted.scaleVelocity, 3 * speed );
            } );
    }
    EXPECT_EQ( technique.getPool().systems.size(), 10u );
}

TEST_F( EmissionTest, EmittedSystemsOutliveASpeedThatIsNoNumber )
{
    const auto sparks = AddTemplate( "sparks" );
    emitter.emits = { ParticleKind::System, "sparks" };
    system.setScaleVelocity( NAN );
    Run( 2 );
    EXPECT_EQ( technique.getLiveParticleCount(), 1u );
}

TEST_F( EmissionTest, WhatEmitsItselfIsReportedAndTheRestPlays )
{
    const auto hen = AddTemplate( "hen", { ParticleKind::System, "egg" } ),
               egg = AddTemplate( "egg", { ParticleKind::System, "hen" } );
    egg->dropCircularEmissions();
    hen->dropCircularEmissions();
    AddEmitter( technique, { ParticleKind::System, "hen" } );
    technique.name = "self";
    AddEmitter( technique, { ParticleKind::Technique, "self" } );
    Run( 2 );
    EXPECT_THAT( reports.TakeAssertions(),
        ElementsAre( "PC: ParticleSystem 'egg' emits itself.", HasSubstr( "Technique 'self'" ) ) );
    EXPECT_EQ( GetHeights().size(), 1u );

    ParticleSystemManager::instance().createParticleSystem( "twice", scene );
    EXPECT_THROW( ParticleSystemManager::instance().createParticleSystem( "twice", scene ),
        Ogre::ItemIdentityException );
    ParticleSystemManager::instance().removeParticleSystem( "twice", scene );
}
