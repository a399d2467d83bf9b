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

TEST_F( ParticleSystemTest, TimePassesAtAnotherLevelOfDetail )
{
    ParticleTechnique& distant = AddTechnique( system );
    distant.lodIndex = 1;
    AddEmitter( distant ).forceEmission = true;
    emitter.emissionRate = 20;
    system.lodDistances = { 100 };
    float place = 0;
    const auto drive = [&]( float distance, int steps )
    {
        while ( steps-- )
        {
            system.getParentNode()->setPosition( place += 1, 0, 0 );
            system.notifyCamera( { "", { place + distance, 0, 0 } } );
            Run( 1, 0.1f );
        }
    };
    Run( 0 );
    drive( 1, 40 );
    drive( 20, 40 );
    EXPECT_EQ( distant.getLiveParticleCount(), 0u ) << "its burst is long over";
    drive( 1, 1 );
    EXPECT_NEAR( GetHeights().size(), 60, 2 ) << "as if it had never been away";
    EXPECT_NEAR( GetHeights().back(), 3, 0.1f );
    for ( const Particle& particle : technique.getPool().getVisualParticles() )
        EXPECT_NEAR( particle.hot->position.x, place, 1 ) << "and not where it was seen the last time";
}

TEST_F( ParticleSystemTest, IsItsOwnMirrorImageUnderAMirroredParent )
{
    emitter.hot->position = emitter.direction = { 1, 1, 0 };
    emitter.velocity = { std::sqrt( 2.0f ) };
    system.setScale( { -1, 1, 1 } );
    Run( 3 );
    const Vector3 position = technique.getPool().getVisualParticles()[0].hot->position;
    EXPECT_LT( ( position - Vector3( -3, 3, 0 ) ).Length(), 0.001f );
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

TEST_F( ParticleSystemTest, AJetThatKeepsLocalStaysStraightWhenItTurns )
{
    emitter.emissionRate = 20;
    emitter.direction = { 1, 0, 0 };
    system.keepLocal = true;
    for ( int frame = 0; frame < 40; ++frame )
    {
        system.getParentNode()->yaw( Ogre::Degree( 3 ) );
        Run( 1, 0.05f );
    }
    const Vector3 along = RotateVector( system.worldOrientation(), emitter.direction );
    for ( const Particle& particle : technique.getPool().getVisualParticles() )
        EXPECT_LT( Cross( along, particle.hot->position ).Length(), 0.01f );
}

TEST_F( ParticleSystemTest, LooksTheSameHoweverItsTimePasses )
{
    emitter.emissionRate = 200;
    emitter.velocity = { 4.5f };
    emitter.timeToLive = { 1 };
    technique.addAffector( MakeUnique<ForceAffector>() ).force = { 0, -9.8f, 0 };
    ParticleEmitter& glow =
        AddEmitter( AddTechnique( system ) ); // which does not make the others' steps longer
    glow.forceEmission = true;
    glow.timeToLive = { 999 };
    glow.velocity = { 0 };
    system.boundsAlwaysUpdated = true;

    const struct
    {
        const char* name;
        float frame, seconds; ///< of a steady rate
        float last;           ///< a single frame after that
        int stillFrames = 0;  ///< between any two
        bool lowCost = false;
    } cCases[] = {
        { "144 frames a second", 1 / 144.0f, 3, 0 },
        { "20 frames a second", 1 / 20.0f, 3, 0 },
        { "a hitch", 1 / 60.0f, 3, 0.6f },
        { "a minute out of view", 1 / 60.0f, 3, 60 },
        { "a loaded world", 1 / 60.0f, 0, 300 },
        { "frames in which time stands still", 1 / 60.0f, 3, 0, 1 },
        { "low cost", 1 / 60.0f, 3, 0, 0, true },
        { "low cost and still frames", 1 / 60.0f, 3, 0, 1, true },
        { "low cost in a loaded world", 1 / 60.0f, 0, 300, 0, true },
    };

    for ( const auto& [name, frame, seconds, last, stillFrames, lowCost] : cCases )
    {
        if ( ( emitter.lowCost = lowCost ) )
            system.prepareLowCostEmitters();
        system.stop();
        system.start();
        for ( float time = 0; time < seconds; time += frame )
        {
            system.advance( frame );
            for ( int still = 0; still < stillFrames; ++still )
                system.advance( 0 );
        }
        system.advance( last );
        const std::vector<float> heights = GetHeights();
        ASSERT_NEAR( heights.size(), 200, 21 ) << name;
        EXPECT_NEAR( heights.back(), 1.03f, lowCost ? 0.1f : 0.05f ) << name;
        EXPECT_LT( system.getBoundingRadius(), 3 ) << name;
        EXPECT_NEAR( heights[heights.size() / 2], 0.76f, 0.08f ) << name;
        EXPECT_NEAR( heights.front(), -0.4f, 0.3f ) << name;
        EXPECT_EQ( system.getTechniques()[1]->getLiveParticleCount(), 1u ) << name;
    }
}

TEST_F( ParticleSystemTest, PuffsAreAsManyAndAsLargeAfterALongGap )
{
    emitter.velocity = { 1 };
    emitter.timeToLive = { 10 };
    emitter.duration = 0.2f;
    emitter.repeatDelay = 0.3f;
    technique.addAffector( MakeUnique<ScaleAffector>() ).evenGrowth = 1;
    system.boundsAlwaysUpdated = true;
    for ( const bool forced : { false, true } )
    {
        emitter.forceEmission = forced;
        emitter.emissionRate = forced ? 10 : 50;
        system.stop();
        system.start();
        for ( int frame = 0; frame < 600; ++frame )
            system.advance( 1 / 60.0f );
        EXPECT_NEAR( GetHeights().size(), 200, 10 ) << forced;
        system.advance( 290 );
        EXPECT_NEAR( GetHeights().size(), 200, 10 ) << forced;
        EXPECT_LT( system.getBoundingRadius(), 20 ) << forced;
    }
}

TEST_F( ParticleSystemTest, ASwarmIsNotScatteredByALongGap )
{
    emitter.emissionRate = 20;
    emitter.timeToLive = { 2 };
    technique.addAffector( MakeUnique<VelocityMatchingAffector>() );
    technique.addAffector( MakeUnique<ForceAffector>() ).force = { 0, -9.8f, 0 };
    system.start();
    for ( int frame = 0; frame < 600; ++frame )
        system.advance( 1 / 60.0f );
    system.advance( 290 );
    EXPECT_NEAR( GetHeights().front(), -16, 3 );
}

TEST_F( ParticleSystemTest, LeavesAnEvenTrailUnlessItJumps )
{
    emitter.velocity = { 0 };
    emitter.emissionRate = 300;
    system.boundsAlwaysUpdated = true;
    Run( 0 );
    float place = 0;
    const auto drive = [&]( float seconds )
    {
        system.getParentNode()->setPosition( place += 30 * seconds, 0, 0 );
        system.advance( seconds );
    };
    const auto getLargestGap = [&]
    {
        std::vector<float> places;
        for ( const Particle& particle : technique.getPool().getVisualParticles() )
            places.push_back( particle.hot->position.x );
        std::ranges::sort( places );
        float largest = 0;
        for ( std::size_t i = 1; i < places.size(); ++i )
            largest = std::max( largest, places[i] - places[i - 1] );
        return largest;
    };
    for ( int frame = 0; frame < 15; ++frame )
        drive( 1 / 30.0f );
    drive( 0.5f );
    EXPECT_LT( getLargestGap(), 0.25f );
    place += 100;
    system.jump();
    drive( 1 / 30.0f );
    EXPECT_GT( getLargestGap(), 99 );
    EXPECT_GT( system.getBoundingRadius(), 99 );
    for ( int frame = 0; frame < 110; ++frame )
        system.advance( 1 / 30.0f );
    EXPECT_LT( system.getBoundingRadius(), 10 ) << "nothing is left where it was";

    system.nonvisibleUpdateTimeout = 1;
    system.stop();
    system.start();
    for ( int frame = 0; frame < 300; ++frame )
        drive( 1 / 30.0f );
    system.notifyCamera( {} );
    drive( 1 / 30.0f );
    EXPECT_GT( getLargestGap(), 200 ) << "it has emitted nothing while it stood still";
}
