#include "ParticleTest.h"

#include <vorl/data/PTreeReaderKvp.h>
#include <vorl/serialization/TextSerializer.h>

using testing::ElementsAre;
using testing::HasSubstr;
using ParticleTechniqueTest = ParticleTest;

TEST_F( ParticleTechniqueTest, SpreadsMovesAndAgesParticlesWithinItsQuota )
{
    emitter.emissionRate = 4;
    emitter.timeToLive = { 2 };
    technique.visualParticleQuota = 6;
    Run( 1 );
    EXPECT_THAT( GetHeights(), ElementsAre( 0, 0.25f, 0.5f, 0.75f ) );
    Run( 1 );
    EXPECT_THAT( GetHeights(), ElementsAre( 0, 0.25f, 1, 1.25f, 1.5f, 1.75f ) );
    Run( 1 );
    EXPECT_THAT( GetHeights(), ElementsAre( 1, 1.25f ) );
}

TEST_F( ParticleTechniqueTest, EmittersKeepTheirTimesAndShapes )
{
    emitter.setEnabled( false );
    auto& sphere = technique.addEmitter( MakeUnique<SphereEmitter>() );
    sphere.radius = { 2 };
    sphere.velocity = { 0 };
    sphere.timeToLive = { 99 };
    sphere.forceEmission = true;
    sphere.duration = 1;
    sphere.repeatDelay = 2;
    system.setScale( Vector3( 3 ) );
    for ( const std::size_t expected : { 10, 10, 10, 20 } )
    {
        Run( 1 );
        EXPECT_EQ( GetHeights().size(), expected );
    }
    for ( const Particle& particle : technique.getPool().getVisualParticles() )
        EXPECT_NEAR( particle.hot->position.Length(), 6, 0.001f );
}

TEST_F( ParticleTechniqueTest, BurstsRepeatWithoutADuration )
{
    emitter.forceEmission = true;
    emitter.repeatDelay = 2;
    Run( 5 );
    EXPECT_THAT( GetHeights(), ElementsAre( 0, 2 ) );
}

TEST_F( ParticleTechniqueTest, AffectorsShapeThemAtTheSameRateForLowCostEmitters )
{
    technique.addAffector( MakeUnique<ForceAffector>() ).force = { 0, -1, 0 };
    technique.addAffector( MakeUnique<ScaleAffector>() ).growth = { 1, -1, 0 };
    technique.addAffector( MakeUnique<ColourAffector>() ).colours = {
        { 1, { 0, 0, 0, 0 } }, { 0, { 1, 1, 1, 1 } } };
    auto& other = technique.addAffector( MakeUnique<ForceAffector>() );
    other.force = { 9, 9, 9 };
    other.excludedEmitters = { emitter.name = "spared" };
    emitter.timeToLive = { 4 };
    AddEmitter( technique ).lowCost = true; // which leaves those of the first one as they are
    for ( const bool lowCost : { false, true } )
    {
        emitter.lowCost = lowCost;
        system.prepareLowCostEmitters();
        system.stop();
        isStarted = false;
        Run( 2 );
        const Particle& first = technique.getPool().getVisualParticles()[0];
        EXPECT_EQ( first.hot->direction, Vector3( 0, 0.5f, 0 ) ) << "as of the middle of the step";
        EXPECT_EQ( first.cold->dimensions, Vector3( 3, 0, 1 ) );
        EXPECT_EQ( first.hot->colour.w, lowCost ? 1 : 0.75f );
    }
}

TEST_F( ParticleTechniqueTest, NobodyIsDrawnInTheColourOfItsEmitterBeforeItsOwn )
{
    const Colour smoke{ 0.1f, 0.1f, 0.1f, 0.5f };
    technique.addAffector( MakeUnique<ColourAffector>() ).colours = { { 0, smoke } };
    AddEmitter( technique ).lowCost = true;
    AddEmitter( technique, { ParticleKind::Emitter, "debris" } ).timeToLive = { 99 };
    AddEmitter( technique ).name = "debris";
    for ( const auto& each : technique.getEmitters() )
        each->emissionRate = 50;
    for ( int step = 0; step < 5; ++step )
    {
        Run( 1, 0.1f );
        for ( const Particle& particle : technique.getPool().getVisualParticles() )
            EXPECT_EQ( particle.hot->colour, smoke ) << "from " << particle.sourceEmitter->name.c_str();
    }
}

TEST_F( ParticleTechniqueTest, TheFastAreSlowedDownAndTheSlowMayTurn )
{
    emitter.emissionRate = 20;
    technique.maxVelocity = 0.5f;
    technique.addAffector( MakeUnique<ForceAffector>() ).force = { 0, -5, 0 };
    for ( const float frame : { 1 / 144.0f, 1 / 20.0f } )
    {
        system.stop();
        system.start();
        for ( float time = 0; time < 4; time += frame )
            system.update( frame );
        EXPECT_NEAR( GetHeights().front(), -1.3f, 0.1f ) << "three seconds, most of them down";
    }
}

TEST_F( ParticleTechniqueTest, NeighboursMatchTheirVelocitiesInEveryStep )
{
    AddEmitter( technique ).direction = { 0, -1, 0 };
    for ( const auto& each : technique.getEmitters() )
    {
        each->forceEmission = true;
        each->hot->position = Vector3( 0.5f );
    }
    technique.addAffector( MakeUnique<VelocityMatchingAffector>() );
    technique.spatialHashTableSize = technique.spatialHashingCellDimension = 0;
    Run( 1, 0.01f );
    for ( int step = 0; step < 6; ++step )
    {
        const HotRecord& rising = *technique.getPool().getVisualParticles()[0].hot;
        const float before = rising.direction.y;
        Run( 1, 0.01f );
        EXPECT_LT( rising.direction.y, before );
    }

    SpatialHashTable<int> table( 50, 15, 1 );
    EXPECT_EQ( table.put( { 14.9f, 7, 7 }, 1 ), 0u );
    EXPECT_EQ( table.getCell( { 15, 0, 0 } ).size(), 4u );
    EXPECT_EQ( table.cellIndex( { 1e30f, 0, 0 } ), 0x80000000u % 50 );
}

TEST_F( ParticleTechniqueTest, SortsForTheRendererWithoutWakingTheDead )
{
    auto& renderer = static_cast<Billboard&>( *technique.getRenderer() );
    renderer.sorting = true;
    for ( const float cameraHeight : { 99, -99 } )
    {
        system.notifyCamera( { "", { 0, cameraHeight, 0 } } );
        Run( 7 );
        RenderList list;
        system.queueForRendering( list, false );
        EXPECT_EQ( renderer.heights,
            ( cameraHeight > 0 ? std::vector<float>{ 0, 1, 2 } : std::vector<float>{ 2, 1, 0 } ) );
    }
}

TEST_F( ParticleTechniqueTest, ObserversAndBehavioursSeeEachEndOnce )
{
    static int seen, ended;
    seen = ended = 0;

    struct Watcher final : Vorl::SelfAware<Watcher, ParticleObserver>
    {
        void observe( ParticleTechnique&, Particle& particle, float, bool ) override
        {
            seen += particle.expired;
        }
    };

    struct Mourner final : Vorl::SelfAware<Mourner, ParticleBehaviour>
    {
        void initForExpiration( ParticleTechnique&, Particle&, float ) override { ++ended; }

        static void Describe( Vorl::TypeBuilder<Mourner>& type ) { type.Base<ParticleBehaviour>(); }
    };

    static const bool isFiled = ( Vorl::RegisterType<Mourner>( Vorl::GetTypeRegistry() ), true );
    ASSERT_TRUE( isFiled );
    technique.addObserver( MakeUnique<Watcher>() );
    technique.addBehaviourTemplate( MakeUnique<Mourner>() );
    technique.visualParticleQuota = 100000;
    Run( 5 );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "limited to 65535" ) ) );
    EXPECT_EQ( seen, 2 );
    system.stop();
    EXPECT_EQ( ended, 5 );
}

TEST_F( ParticleTechniqueTest, IsReadFromAFileAndWrittenBack )
{
    const auto read = []( const std::string& attribute, SystemDefinition& definition )
    {
        Vorl::PTree tree;
        Vorl::PTreeReaderKvp( tree ).Read(
            "system\n{\ntechnique\n{\nParticleTechnique\n{\nemitter\n{\nBoxEmitter\n{\nbox_width 4\n" +
            attribute + "\nemits\n{\nsystem_particle sparks\n}\n}\n}\n}\n}\n}\n" );
        return Vorl::TextSerializer( tree ).Serialize( "system", definition );
    };
    SystemDefinition definition, again;
    for ( const char* faulty :
        { "velocity fast", "direction \"1 2\"", "direction\n{\nx 1\n}", "colour \"1 1 nan\"" } )
    {
        EXPECT_FALSE( read( faulty, definition ) );
        EXPECT_EQ( reports.TakeAssertions().size(), 1u ) << faulty;
    }
    ASSERT_TRUE( read( "velocity \"3 6\"", definition ) );
    Vorl::PTree tree;
    ASSERT_TRUE( Vorl::TextSerializer( tree, Vorl::SerializationArchive::Mode::Writing )
                     .Serialize( "system", definition ) );
    ASSERT_TRUE( Vorl::TextSerializer( tree ).Serialize( "system", again ) );
    system.assign( again );
    const auto& box = dynamic_cast<BoxEmitter&>( *system.getTechniques()[0]->getEmitters()[0] );
    EXPECT_EQ( box.box, Vector3( 4, 1, 1 ) );
    EXPECT_EQ( box.velocity.max, 6 );
    EXPECT_THAT( system.listEmittedSystems(), ElementsAre( "sparks" ) );
    EXPECT_TRUE( system.getTechniques()[0]->getRenderer() );

    EXPECT_THAT( [] { ComponentRegistry<ParticleEmitter>::create( "ForceAffector" ); },
        testing::ThrowsMessage<Ogre::InvalidParametersException>(
            HasSubstr( "PC: Cannot find requested emitter type." ) ) );
}
