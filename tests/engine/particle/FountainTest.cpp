#include "ParticleStage.h"

#include <thread>

#include <gmock/gmock.h>

#include <contrib/particle_core/ParticleSystem.h>
#include <platform/gpu/Machine.h>
#include <platform/gpu/Work.h>
#include <support/Eventually.h>
#include <support/ReportRecorder.h>
#include <support/WholeFiles.h>
#include <vorl/particle/Billboard.h>
#include <vorl/particle/Particle.h>
#include <vorl/particle/ParticleTimings.h>
#include <vorl/serialization/TextSerializer.h>

using namespace Vorl;
using testing::AllOf, testing::ElementsAre, testing::Ge, testing::HasSubstr, testing::IsEmpty, testing::Le,
    testing::SizeIs;

namespace
{

struct Studio final : testing::Environment
{
    void SetUp() override { InitTaskScheduler(); }

    void TearDown() override
    {
        ParticleStudio::Get().Close();
        ShutdownTaskScheduler();
    }
};

testing::Environment* const s_studio = testing::AddGlobalTestEnvironment( new Studio );

struct Fountain
    : testing::Test
    , ParticleStage
{
    using ParticleStage::Run;

    ~Fountain() override { EXPECT_THAT( Gpu::GetMachine().TakeComplaints(), IsEmpty() ); }

    /// A file of the sample under some name, with one piece of its text replaced.
    void WriteFile(
        const std::string& sample, const std::string& name, const std::string& from, const std::string& to )
    {
        std::string text = ReadWholeFile( SAMPLES "fountain/" + sample );
        WriteWholeFile( *studio.folder / name, text.replace( text.find( from ), from.size(), to ) );
    }

    /// The same for the particle. It returns when that is known.
    void WriteVariant( const std::string& name, const std::string& from = "", const std::string& to = "" )
    {
        WriteFile( "fountain.particle", name + ".particle", from, to );
        ASSERT_TRUE( Eventually(
            [&] {
                return bool(
                    ResourceManager::Instance()->FindResource( name.c_str(), GetTypeHash<Particle>() ) );
            } ) );
    }

    /// The draws of one more frame.
    std::vector<Gpu::Work> Record( float seconds = cStep )
    {
        Gpu::Recorder recorder;
        recorder.Take(); // what the card still had to do
        Run( 1, seconds );
        return recorder.Take();
    }

    std::vector<BillboardVertex> RecordCorners( float seconds = cStep )
    {
        const std::vector<Gpu::Work> draws = Record( seconds );
        return draws.empty() ? std::vector<BillboardVertex>()
                             : draws[0].vertexBuffers.at( 0 ).As<BillboardVertex>();
    }

    std::size_t RecordQuads( float seconds = cStep ) { return RecordCorners( seconds ).size() / 4; }

    void Move( Entity ent, const Math::Vector3& place )
    {
        world.GetComponent<TransformComponent>( ent )->world.position = place;
        world.GetComponent<ParticleComponent>( ent )->RequestTeleport();
    }

    /// A fountain that throws all its drops at once.
    void WriteBlast( const std::string& name )
    {
        WriteVariant( name, "emission_rate 50", "force_emission 1\nemission_rate 50" );
    }

    std::size_t CountRenderables() const
    {
        return scene->GetFunctionTable( RT_PARTICLE )->GetRenderableCount();
    }

    /// All lines and assertions since the last call that speak of something.
    Texts TakeReportsOf( const char* word )
    {
        Texts lines = reports.TakeLines();
        std::ranges::copy( reports.TakeAssertions(), std::back_inserter( lines ) );
        std::erase_if( lines, [&]( const std::string& line ) { return line.find( word ) == line.npos; } );
        return lines;
    }

    ReportRecorder reports;
};

TEST_F( Fountain, ItsDropsAreDrawnAsQuadsWhereTheEntityIs )
{
    Spawn( "fountain", { .position = { 20, 1, 3 }, .scale = { 2, 2, 2 } } );
    Run( 20 );
    const std::vector<Gpu::Work> draws = Record();
    ASSERT_THAT( draws, SizeIs( 1 ) );
    const std::vector corners = draws[0].vertexBuffers.at( 0 ).As<BillboardVertex>();
    ASSERT_THAT( corners, SizeIs( AllOf( Ge( 4 * 20 ), Le( 4 * 21 ) ) ) );
    EXPECT_EQ( draws[0].indices.size(), corners.size() / 4 * 6 );

    for ( std::size_t first = 0; first < corners.size(); first += 4 )
    {
        const BillboardVertex &topLeft = corners[first], &bottomRight = corners[first + 3];
        EXPECT_EQ( topLeft.centre, bottomRight.centre );
        EXPECT_LT( std::hypot( topLeft.centre.x - 20, topLeft.centre.z - 3 ), 1 );
        EXPECT_GE( topLeft.centre.y, 1 );
        EXPECT_EQ( bottomRight.corner - topLeft.corner, Math::Vector2( 0.2f, -0.4f ) );
    }
    // The oldest has flown at twice the speed, and has begun to fade.
    EXPECT_GT( corners[0].centre.y, 2.35f );
    EXPECT_LT( corners[0].colour[3], corners.back().colour[3] );
}

TEST_F( Fountain, IsSeenUnderAMirroredParent )
{
    for ( const bool hasOwnSpeed : { false, true } )
    {
        const Entity ent = Spawn( "fountain", { .position = { 20, 0, 0 }, .scale = { -1, -1, 1 } } );
        if ( hasOwnSpeed )
            world.GetComponent<ParticleComponent>( ent )->SetCustomParameter(
                "scale_velocity", std::array{ 1.0f } );
        Run( 20 );
        const std::vector<BillboardVertex> corners = RecordCorners();
        ASSERT_FALSE( corners.empty() );
        EXPECT_EQ( corners[3].corner - corners[0].corner, Math::Vector2( 0.1f, -0.2f ) );
        EXPECT_LT( corners[0].centre.y, -1 ) << "it flows down";
        world.RemoveEntity( ent );
        Run( 60 );
    }
}

TEST_F( Fountain, IsAsDetailedAsTheNearestOfItsCamerasWants )
{
    WriteVariant( "near", "fade_out 1", "fade_out 1\nlod_distances 100" );
    Spawn( "near", { .position = { 9, 0, 0 } } );
    const Entity other = world.CreateEntity();
    world.AddComponent( other, TransformComponent() );
    world.AddComponent( other, CameraComponent( { .name = "other" } ) );
    for ( const float distance : { -30, 5 } )
    {
        world.GetComponent<TransformComponent>( other )->world.position.x = distance;
        Run( 20 );
        EXPECT_THAT( Record(), SizeIs( 1 ) ) << distance;
    }
}

TEST_F( Fountain, LeavesNoTrailWhereItWentUnseen )
{
    const Entity ent = Spawn( "fountain" );
    Run( 20 );
    world.GetComponent<ParticleComponent>( ent )->SetVisible( false );
    Run( 60 );
    world.GetComponent<TransformComponent>( ent )->world.position.z = 9;
    world.GetComponent<ParticleComponent>( ent )->SetVisible( true );
    const std::vector<BillboardVertex> corners = RecordCorners();
    ASSERT_FALSE( corners.empty() );
    for ( const BillboardVertex& corner : corners )
        EXPECT_NEAR( corner.centre.z, 9, 1 );
}

TEST_F( Fountain, FollowsItsParameterAndItsEditedFile )
{
    WriteVariant( "edited" );
    const Entity ent = Spawn( "edited" );
    world.GetComponent<ParticleComponent>( ent )->SetCustomParameter(
        "emission_multiplier", std::array{ 0.2f } );
    Run( 100 );
    EXPECT_NEAR( RecordQuads(), 10, 1 );

    WriteVariant( "edited", "emission_rate 50", "emission_rate 200" );
    EXPECT_TRUE( Eventually( [&] { return RecordQuads() >= 39; } ) );
    EXPECT_EQ( CountRenderables(), 1u );
}

TEST_F( Fountain, TheLastDropsFallWhenTheEntityGoes )
{
    WriteVariant( "abrupt", "fade_out 1", "fade_out 0" );
    for ( const bool fades : { true, false, true } ) // the second one that fades comes from the cache
    {
        const Entity ent = Spawn( fades ? "fountain" : "abrupt" );
        Run( 60 );
        EXPECT_NEAR( RecordQuads(), 50, 1 );
        world.RemoveEntity( ent );
        Run( 24 );
        EXPECT_NEAR( RecordQuads(), fades ? 25 : 0, 2 );
        Run( 35 );
        EXPECT_EQ( CountRenderables(), 0u );
    }
}

TEST_F( Fountain, OneThatGoesBeforeItBeganOrOutOfViewLeavesNothing )
{
    world.RemoveEntity( Spawn( "fountain" ) );
    const Entity behind = Spawn( "fountain", { .position = { -50, 0, 0 } } );
    Run( 40 );
    EXPECT_THAT( Record(), IsEmpty() );
    EXPECT_EQ( CountRenderables(), 1u );

    const std::int64_t updates = GetParticleTimings( "fountain" ).updates.GetCount();
    EXPECT_GT( updates, 0 );
    EXPECT_GT( GetParticleTimings( "fountain" ).updates.GetTime().count(), 0 );
    Run( 30 );
    EXPECT_EQ( GetParticleTimings( "fountain" ).updates.GetCount(), updates + 2 ) << "it goes on";
    world.RemoveEntity( behind );
    Run( 60 );
    EXPECT_EQ( CountRenderables(), 0u );
}

TEST_F( Fountain, GoesOnOutOfViewAndInLongFrames )
{
    WriteBlast( "blast" );
    constexpr Math::Vector3 cBehind{ -50, 0, 0 }, cAhead{ 20, 0, 0 };
    const Entity fountain = Spawn( "fountain", { .position = cBehind } );
    const Entity over = Spawn( "blast", { .position = cBehind } );
    Run( 100 );
    Move( over, cAhead );
    EXPECT_THAT( Record(), IsEmpty() );
    Move( fountain, cAhead );
    EXPECT_NEAR( RecordQuads(), 50, 2 );
    EXPECT_NEAR( RecordQuads( 1.5f ), 50, 5 );
    world.RemoveEntity( fountain );
    Run( 60 );

    Spawn( "blast" );
    EXPECT_EQ( RecordQuads( 3 ), 50u );
}

TEST_F( Fountain, IsSeenWhereverItsDropsAreHoweverLateTheyCome )
{
    // Its foot stays below the picture.
    const Entity ent = Spawn( "fountain", { .position = { 20, -14, 0 }, .scale = Math::Vector3( 10 ) } );
    world.GetComponent<ParticleComponent>( ent )->SetCustomParameter(
        "emission_multiplier", std::array{ 0.0f } );
    Run( 200 );
    EXPECT_THAT( Record(), IsEmpty() );
    world.GetComponent<ParticleComponent>( ent )->GetCustomParameters() = {};
    Run( 100 );
    EXPECT_NEAR( RecordQuads(), 50, 2 );
}

TEST_F( Fountain, PlaysOnWhileItsComponentMovesAndInALoadedWorld )
{
    WriteBlast( "bang" );
    Spawn( "bang" );
    const Entity ent = Spawn( "fountain" );
    world.GetComponent<ParticleComponent>( ent )->SetCustomParameter(
        "emission_multiplier", std::array{ 0.4f } );
    Run( 30 );
    world.AddComponent( ent, CameraComponent( { .active = false } ) );
    Run( 30 );
    EXPECT_NEAR( RecordQuads(), 20, 1 );

    PTree saved;
    TextSerializer writer( saved, TextSerializer::Mode::Writing );
    ASSERT_TRUE( world.Save( writer ) );
    TextSerializer reader( saved );
    ASSERT_TRUE( world.Load( reader ) );
    EXPECT_THAT( Record(), SizeIs( 1 ) ) << "neither the blast nor the drops of the old world";
    EXPECT_NEAR( RecordQuads(), 20, 2 );
    Run( 10 );
    EXPECT_EQ( CountRenderables(), 2u );
}

TEST_F( Fountain, AnotherEffectIsEmittedAndDrawn )
{
    WriteVariant( "geyser", "emission_rate 50", "emission_rate 2\nemits\n{\nsystem_particle fountain\n}" );
    Spawn( "geyser" );
    Run( 65 );
    EXPECT_THAT( Record(), SizeIs( 2 ) );
}

TEST_F( Fountain, FollowsTheEditedFileOfWhatItEmitsThroughAnother )
{
    // A first emitter that sends out one lasting system, and the sample's own turned off.
    const auto emitting = []( const std::string& name )
    {
        return "PointEmitter\n{\nforce_emission 1\nemission_rate 1\ntime_to_live "
               "999\nemits\n{\nsystem_particle " +
               name + "\n}\n}\nPointEmitter\n{\nenabled 0";
    };
    const std::string emitter = "PointEmitter\n                {";
    WriteVariant( "inner", "emission_rate 50", "emission_rate 10" );
    WriteVariant( "middle", emitter, emitting( "inner" ) );
    WriteVariant( "outer", emitter, emitting( "middle" ) );
    Spawn( "outer" );
    Run( 60 );
    EXPECT_NEAR( RecordQuads(), 10, 1 );

    WriteVariant( "inner" );
    EXPECT_TRUE( Eventually( [&] { return RecordQuads() >= 20; } ) );
}

TEST_F( Fountain, BeginsWhenItsBrokenFileIsMended )
{
    WriteVariant( "broken", "\"4 5\"", "fast" );
    Spawn( "broken" );
    Run( 5 );
    EXPECT_THAT( reports.TakeAssertions(), testing::Contains( "Unable to load particle template: broken" ) );
    WriteVariant( "broken" );
    EXPECT_TRUE( Eventually( [&] { return RecordQuads() > 0; } ) );
}

TEST_F( Fountain, AnEditedMaterialReachesThoseThatPlayOutToo )
{
    WriteVariant( "lasting", "time_to_live 1", "time_to_live 999" );
    Spawn( "lasting" );
    const Entity gone = Spawn( "lasting" );
    Run( 5 );
    world.RemoveEntity( gone );

    WriteFile( "drop.material", "drop.material", "pass",
        "pass\n{\nvertex_program_ref billboard_vertex\n{\n}\nfragment_program_ref "
        "billboard_fragment\n{\n}\n}\npass" );
    EXPECT_TRUE( Eventually( [&] { return Record().size() == 4; } ) );
    WriteFile( "drop.material", "drop.material", "", "" );
    EXPECT_TRUE( Eventually( [&] { return Record().size() == 2; } ) );
}

TEST_F( Fountain, IsDrawnWithItsMaterialThatComesLate )
{
    WriteVariant( "early", "\"drop\"", "\"late\"" );
    Spawn( "early" );
    Run( 5 );
    WriteWholeFile( *studio.folder / "late.material",
        "material late\n{\ntechnique\n{\npass\n{\ndepth_bias 7\nvertex_program_ref billboard_vertex\n{\n}\n"
        "fragment_program_ref billboard_fragment\n{\n}\n}\n}\n}" );
    EXPECT_TRUE( Eventually( [&] { return Record().at( 0 ).pipeline->fixed.depthBias == -7; } ) );
}

TEST_F( Fountain, EachMistakeGivesOneLineAndItPlays )
{
    const struct
    {
        const char *name, *from, *to, *word;
        std::size_t draws;
    } cMistakes[] = {
        { "misspelt", "angle 10", "angel 10", "angel", 1 },
        { "misspelt_system", "cache_count", "cash_count", "cash_count", 1 },
        { "misspelt_technique", "particle_quota", "particle_qouta", "qouta", 1 },
        { "misspelt_kind", "angle 10", "emits\n{\nsytem_particle fountain\n}", "sytem", 1 },
        { "greedy", "quota 100", "quota 70000", "70000", 1 },
        { "pulsing", "quota 100", "quota 49", "at once", 1 },
        { "listless", "quota 100", "quota 100\nobserver Spectator", "Spectator", 1 },
        { "wordy", "quota 100", "quota 100\nrenderer Billboard", "`Billboard`", 1 },
        { "bare", "\"drop\"", "\"nowhere\"", "nowhere", 1 },
        { "endless", "angle 10", "emits\n{\nsystem_particle endless\n}", "itself", 0 },
        { "childless", "angle 10", "emits\n{\nsystem_particle nobody\n}", "nobody", 0 },
        { "mute", "angle 10", "emits\n{\nemitter_particle nothing\n}", "nothing", 0 },
    };

    for ( const auto& [name, from, to, word, draws] : cMistakes )
    {
        WriteVariant( name, from, to );
        const Entity ent = Spawn( name );
        Run( 10 );
        EXPECT_THAT( Record(), SizeIs( draws ) ) << name;
        world.RemoveEntity( ent );
        Run( 60 );
        EXPECT_THAT( TakeReportsOf( word ), SizeIs( 1 ) ) << name;
    }

    const Entity lost = Spawn( "unknown" );
    Run( 5 );
    world.RemoveEntity( lost );
    Run( 10 );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( "Unable to load particle template: unknown" ) );
    EXPECT_EQ( CountRenderables(), 0u );
}

TEST_F( Fountain, FewOfThoseWithManyParticlesAreKept )
{
    struct : ParticleCore::ParticleSystemListener
    {
        void handleEvent(
            ParticleCore::ParticleSystem*, const ParticleCore::ParticleSystemEvent& event ) override
        {
            destroyed += event.code == ParticleCore::ParticleSystemEvent::deleting;
            started += event.code == ParticleCore::ParticleSystemEvent::started;
        }

        int destroyed = 0;
        int started = 0;
    } counter;

    WriteVariant( "vast", "particle_quota 100", "particle_quota 20000" );
    for ( const auto& [name, destroyed] : { std::pair( "fountain", 0 ), std::pair( "vast", 17 ) } )
    {
        const auto particle = ResourceManager::Instance()->LoadOnce<Particle>( name, true );
        std::vector<ParticleCore::ParticleSystem*> systems( 20 );
        for ( ParticleCore::ParticleSystem*& system : systems )
            ( system = particle->AcquireSystem() )->addListener( counter );
        for ( ParticleCore::ParticleSystem* system : systems )
            particle->ReleaseSystem( system );
        EXPECT_EQ( std::exchange( counter.destroyed, 0 ), destroyed ) << name;
        ParticleCore::ParticleSystem* const kept = particle->AcquireSystem();
        kept->start();
        particle->ReleaseSystem( kept );
        EXPECT_EQ( counter.started, 0 ) << name << " is still heard by who has given it back";
    }
}

TEST_F( Fountain, ACrowdComesAndGoesOnAllThreads )
{
#ifdef NDEBUG
    constexpr int cFountains = 2000, cFrames = 100;
#else
    constexpr int cFountains = 450, cFrames = 15;
#endif
    std::deque<Entity> fountains;
    for ( int i = 0; i < cFountains; ++i )
        fountains.push_back( Spawn( "fountain" ) );
    Run( 3 );
    EXPECT_THAT( Record(), SizeIs( cFountains ) );

    driver.StartThread( 1 );
    for ( int frame = 0; frame < cFrames; ++frame )
    {
        world.RemoveEntity( fountains.front() );
        fountains.pop_front();
        fountains.push_back( Spawn( "fountain" ) );
        world.Update( cStep );
    }
    EXPECT_THAT( CountRenderables(), AllOf( Ge( cFountains ), Le( cFountains + 60 ) ) );
}

} // namespace
