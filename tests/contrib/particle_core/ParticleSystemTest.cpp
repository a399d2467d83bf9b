#include "ParticleTest.h"

using testing::ElementsAre;
using ParticleSystemTest = ParticleTest;

TEST_F( ParticleSystemTest, TellsOfItsLifeAndFadesOut )
{
    system.prepare();
    system.update( 0 );
    Run( 2 );
    system.resume();
    system.fadeOut();
    Run( 2 );
    EXPECT_EQ( system.getState(), SystemState::running );
    Run( 1 );
    EXPECT_THAT( events, ElementsAre( 0, 1, 2, 3, 4, 5, 10, 11, 16, 6, 7 ) );

    system.start();
    Run( 1 );
    EXPECT_EQ( GetHeights().size(), 1u ) << "its emitter is on again";
}

TEST_F( ParticleSystemTest, FollowsItsTimes )
{
    const struct
    {
        SystemAttributes attributes;
        float time; ///< of the system after four updates of half a second
        std::size_t particles;
    } cases[] = {
        { { .scaleTime = 0.5f }, 1, 1 },
        { { .iterationInterval = 1.5f }, 2, 1 },
        { { .iterationInterval = 1e-9f }, 2, 2 },
        { { .nonvisibleUpdateTimeout = 1 }, 1, 1 },
        { { .fixedTimeout = 1.2f }, 1.5f, 0 },
        { { .fastForward = { 1, 0.3f } }, 3.2f, 3 },
        { { .fastForward = { 0.49f, 0 } }, 2.5f, 2 },
    };

    for ( const auto& [attributes, time, particles] : cases )
    {
        system.stop();
        static_cast<SystemAttributes&>( system ) = attributes;
        isStarted = false;
        Run( 4, 0.5f );
        EXPECT_NEAR( system.getTimeSinceStart(), time, 0.001f );
        EXPECT_EQ( GetHeights().size(), particles ) << time;
    }
}

TEST_F( ParticleSystemTest, AnUpdateWithoutAStepDoesNotEndAFade )
{
    system.iterationInterval = 1;
    Run( 1 );
    system.fadeOut();
    Run( 1, 0.1f );
    EXPECT_EQ( system.getState(), SystemState::running );
    EXPECT_EQ( events.back(), 16 );
}

TEST_F( ParticleSystemTest, ItsBoxDoesNotDependOnWhereItIs )
{
    system.getParentNode()->setPosition( 100, 0, 0 );
    system.getParentNode()->yaw( Ogre::Degree( 90 ) );
    emitter.emissionRate = 100;
    Run( 200, 0.02f );
    EXPECT_NEAR( system.getBoundingRadius(), 3.5f, 0.2f );
    system.stop();
    EXPECT_TRUE( system.getBoundingBox().isNull() );
}

TEST_F( ParticleSystemTest, TheMainCameraChoosesTheLevelOfDetail )
{
    ParticleTechnique& distant = AddTechnique( system );
    distant.lodIndex = 1;
    system.lodDistances = { 100, 400 };
    system.mainCameraName = "main";
    Run( 0 );
    system.notifyCamera( { "main", { 10, 0, 0 } } );
    system.notifyCamera( { "mirror", { 1, 0, 0 } } );
    EXPECT_TRUE( distant.isEnabled() );
    EXPECT_FALSE( technique.isEnabled() );
    EXPECT_EQ( events.back(), 13 );

    system.notifyCamera( { "main", { 9, 0, 0 } } );
    Run( 1 );
    system.notifyCamera( { "main", { 10, 0, 0 } } );
    system.fadeOut();
    Run( 1 );
    EXPECT_EQ( system.getState(), SystemState::stopped )
        << "particles that stand still unseen do not hold it up";
}

TEST_F( ParticleSystemTest, ParticlesThatKeepLocalMoveAlong )
{
    emitter.velocity = { 0 };
    emitter.hot->position = { 0, 0, 1 };
    system.iterationInterval = 0.5f;
    Ogre::Node& node = *system.getParentNode();
    bool none = false;
    for ( bool* keepLocal : { &none, &emitter.keepLocal, &technique.keepLocal, &system.keepLocal } )
    {
        node.resetToInitialState();
        system.stop();
        system.start();
        system.update( 1 );
        *keepLocal = true;
        node.setPosition( 5, 0, 0 );
        node.yaw( Ogre::Degree( 90 ) );
        system.update( 1 );
        *keepLocal = false;
        const Vector3 expected = keepLocal == &none                  ? Vector3( 0, 0, 1 )
                                 : keepLocal == &technique.keepLocal ? Vector3( 5, 0, 1 )
                                                                     : Vector3( 6, 0, 0 );
        EXPECT_LT(
            ( technique.getPool().getVisualParticles()[0].hot->position - expected ).Length(), 0.001f );
    }
}
