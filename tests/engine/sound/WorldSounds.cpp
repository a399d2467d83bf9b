#include <zar/sound/SoundTest.h>

#include <thread>

#include <vorl/blueprint/EntityTemplate.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/component/SoundEvents.h>
#include <vorl/concurrent/Executor.h>
#include <vorl/reflection/TypeRegistrar.h>
#include <vorl/report/ReadingScope.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/serialization/TextSerializer.h>
#include <vorl/sound/IsAudibleSystem.h>
#include <vorl/sound/MixModifiers.h>
#include <vorl/sound/MusicPlayerAbstract.h>
#include <vorl/sound/PlaySoundByName.h>
#include <vorl/sound/SoundComponents.h>
#include <vorl/sound/SoundResources.h>
#include <vorl/sound/SoundSystem.h>
#include <vorl/sound/SoundVariables.h>
#include <vorl/sound/detail/AudioBuffer.h>
#include <vorl/world/TransformComponent.h>

using namespace Vorl;
using testing::ElementsAre;

namespace
{

/// A world with ears at its origin. The resource manager is the process's own: each test needs names of its own.
struct WorldSounds : SoundTest
{
    ~WorldSounds() override
    {
        ResourceManager::Instance()->Shutdown();
        g_soundMaxDistance.ResetToDefault();
        g_soundPrintStats.ResetToDefault();
    }

    /// A definition with one sample, whose file is written unless it is empty.
    void WriteSound( const std::string& name, const std::string& bytes, const std::string& keys = "",
        const char* extension = ".wav" )
    {
        if ( !bytes.empty() )
            Write( name + extension, bytes );
        Write( name + ".sound",
            "SoundDefResource\n{\nsample_files\n{\n\"" + name + extension + "\"\n}\n" + keys + "\n}\n" );
    }

    void WritePlaylist( const std::string& name, const std::string& track )
    {
        Write( name + ".playlist", "MusicPlaylist\n{\nvolume 0.5\ntracks\n{\n\"" + track + "\"\n}\n}\n" );
    }

    void Begin()
    {
        GetTypeRegistrar().RunAll( GetTypeRegistry() );
        Open();
        ResourceManager::Instance()->Initialize( &vfs );
        world.emplace();
        world->AddSystem<IsAudibleSystem>();
        world->AddSystem<SoundSystem>();
        ears = Add( EarsComponent(), {} );
        onFrame = [this] { world->Update( 0.01f, GetInlineExecutor() ); };
    }

    template<class Component>
    Entity Add( Component component, const Math::Vector3& position )
    {
        const Entity ent = world->CreateEntity();
        world->AddComponent( ent, std::move( component ) );
        world->AddComponent<TransformComponent>( ent );
        Move( ent, position );
        return ent;
    }

    void Move( Entity ent, const Math::Vector3& position )
    {
        world->GetComponent<TransformComponent>( ent )->local.position = position;
        world->UpdateWorldTransform( ent );
    }

    /// What is heard once a change has reached the speakers.
    Heard Settle( int frames = 2 )
    {
        Run( 4 );
        return Run( frames );
    }

    std::optional<World> world;
    Entity ears;
};

static_assert( StringHash::CalcHash( GetTypeName<MusicPlaylist>() ) == 0xF7F8BB4A );

TEST_F( WorldSounds, AClickIsPlayedByItsNameOrThatOfItsGroup )
{
    WriteSound( "click", MakeWav( { 1000, 2000 } ), "streamed 0\nvolume 0.5\ngroup \"clicks\"" );
    Write( "clicks.sound_group", "SoundGroupResource\n{\nmaximum_instance_count 1\nsubmix \"event\"\n}\n" );
    Begin();
    audio->SetSubmixVolume( "event", 0.5f );
    for ( const char* name : { "click", "clicks" } )
    {
        PlaySoundByName( name );
        PlaySoundByName( name );
        EXPECT_THAT( Run( 3 ).GetSounding(), ElementsAre( 250, 500 ) ) << name;
    }
    EXPECT_EQ( PlaySoundByName( "clack" ), 0u );
}

TEST_F( WorldSounds, AnEnginePassesTheEarsFromLeftToRight )
{
    WriteSound( "engine", MakeWav( Tone( 200, 4410, 44100 ), 1, 44100 ),
        "looped 1\npitch 1.5\nreference_distance 10" );
    Begin();
    const Entity car = Add( SoundComponent{ "engine" }, {} );
    const std::tuple<Math::Vector3, float, float> way[] = { { { 0, 0, -19.5f }, 0.256f, 0 },
        { { 0, 0, -10 }, 0.5f, 0 }, { { 10, 0, 0 }, 0.25f, 0.25f }, { { 0, 0, 3 }, 0.125f, 0.375f },
        { { 0, 0, 10 }, 0, 0.5f } };
    for ( const auto& [position, left, right] : way )
    {
        Move( car, position );
        const Heard heard = Settle( 10 );
        EXPECT_NEAR( heard.GetLeft(), left, 0.005f );
        EXPECT_NEAR( heard.GetRight(), right, 0.005f );
        if ( left > 0 )
        {
            EXPECT_NEAR( heard.GetHertz(), 300, 6 );
        }
    }

    world->GetComponent<TransformComponent>( ears )->world.orientation = { 0, 0, 1, 0 };
    EXPECT_NEAR( Settle().GetLeft(), 0.5f, 0.005f );
    world->GetComponent<EarsComponent>( ears )->alwaysForward = true;
    g_soundPrintStats.SetValue( true );
    EXPECT_NEAR( Settle().GetRight(), 0.5f, 0.005f );
    EXPECT_THAT( reports.TakeLines(), Has( "engine (0.0; 0.0; 10.0) dist 10.0 volume 1.000 (0.0dB) matrix[] "
                                           "= { 0.000 1.000 } * 1.00 (0.0dB)" ) );
    world.reset();
    onFrame = nullptr;
    EXPECT_EQ( Settle().GetRight(), 0 );
}

TEST_F( WorldSounds, OnlyTheLoopComesBackAfterDistanceOrLoading )
{
    const char* keys = "streamed 0\nreference_distance 100\n";
    WriteSound( "ignite", MakeWav( { 100 } ), keys );
    WriteSound( "burn", MakeWav( Samples( 10, 1 ) ), keys + std::string( "looped 1" ) );
    WriteSound( "hiss", MakeWav( { 200 } ), keys );
    Begin();
    g_soundMaxDistance.SetValue( 50 );
    const auto hear = [&] { return std::lround( Run( 4 ).GetLeft() * 32768 ); };
    const Entity fire = Add( SoundComponent{ "burn", "ignite", "hiss" }, { 0, 0, -10 } );
    EXPECT_EQ( hear(), 101 );
    EXPECT_TRUE( world->GetComponent<const IsAudibleComponent>( fire ) );

    Move( fire, { 0, 0, -60 } );
    EXPECT_EQ( Settle().GetLeft(), 0 );
    EXPECT_EQ( audio->GetActiveVoiceCount(), 0u );
    Move( fire, { 0, 0, -10 } );
    EXPECT_EQ( hear(), 1 );

    PTree saved;
    TextSerializer writer( saved, TextSerializer::Mode::Writing );
    ASSERT_TRUE( world->Save( writer ) );
    TextSerializer reader( saved );
    ASSERT_TRUE( world->Load( reader ) );
    EXPECT_EQ( hear(), 1 );
    EXPECT_EQ( audio->GetActiveVoiceCount(), 1u );

    world->RemoveEntity( fire );
    EXPECT_EQ( hear(), 201 ); // while the loop fades out
    EXPECT_EQ( hear(), 0 );
}

TEST_F( WorldSounds, AnExplosionThatASystemSpawnsIsHeardWhereverItsSoundReaches )
{
    struct Bomber final : SelfAware<Bomber, System>
    {
        SystemPlace GetSystemPlace() const override { return SystemPlace::Effects; }

        void Update( float ) override
        {
            for ( const float distance : std::exchange( distances, {} ) )
                GetCommandBuffer().Record(
                    [distance]( World& world )
                    {
                        const Entity ent = world.CreateEntity();
                        world.AddComponent( ent, SoundComponent{ "bang" } );
                        world.AddComponent<TransformComponent>( ent )->world.position = { 0, 0, -distance };
                    } );
        }

        std::vector<float> distances;
    };

    WriteSound( "bang", MakeWav( Samples( 2000, 16000 ) ), "streamed 0\nreference_distance 2" );
    Begin();
    Bomber& bomber = world->AddSystem<Bomber>();
    Run( 1 );
    for ( const auto& [distance, isHeard] : { std::pair( 40.0f, true ), { 60.0f, false } } )
    {
        bomber.distances = { distance };
        float loudest = 0;
        std::size_t voices = 0;
        for ( int frame = 0; frame < 5; ++frame )
        {
            loudest = std::max( loudest, Run( 1 ).GetLeft() );
            voices = std::max( voices, audio->GetActiveVoiceCount() );
        }
        EXPECT_EQ( loudest > 0, isHeard );
        EXPECT_EQ( voices, isHeard );
        Run( 5 );
    }
}

TEST_F( WorldSounds, TheNearestTorchesPlayAndLeaveVoicesToOthers )
{
    const char* torch = "streamed 0\nlooped 1\nreference_distance 2";
    WriteSound( "torch", MakeWav( Samples( 10, 1 ) ), torch );
    WriteSound( "lamp", MakeWav( Samples( 10, 1000 ) ), torch + std::string( "\ngroup \"lamps\"" ) );
    Write( "lamps.sound_group", "SoundGroupResource\n{\nmaximum_instance_count 4\n}\n" );
    WriteSound( "tap", MakeWav( Samples( 10, 20000 ) ), "streamed 0" );
    Begin();
    std::vector<Entity> torches;
    for ( int i = 0; i < 260; ++i )
        torches.push_back( Add( SoundComponent{ "torch" }, { 0, 0, 100 } ) );
    Run( 3 );
    EXPECT_EQ( audio->GetActiveVoiceCount(), 0u );
    for ( const Entity ent : torches )
        Move( ent, { 0, 0, 50 } );
    Run( 10 );
    EXPECT_EQ( audio->GetActiveVoiceCount(), 200u );
    PlaySoundByName( "tap" );
    EXPECT_GT( Run( 2 ).GetLeft(), 0.5f );
    for ( const Entity ent : torches )
        world->RemoveEntity( ent );

    // The ears hear the last four from one end of the row, and the first four from the other.
    for ( int i = 0; i < 8; ++i )
        Add( SoundComponent{ "lamp" }, { 0, 0, float( -40 + 5 * i ) } );
    Run( 5 );
    EXPECT_EQ( audio->GetActiveVoiceCount(), 4u );
    const float left = Run( 1 ).GetLeft();
    EXPECT_NEAR( left, 1000 / 32768.0f * ( 2 / 5.0f + 2 / 10.0f + 2 / 15.0f + 2 / 20.0f ), 0.003f );
    Move( ears, { 0, 0, -45 } );
    Run( 5 );
    EXPECT_NEAR( Run( 1 ).GetRight(), left, 1e-5f );
}

TEST_F( WorldSounds, ALoopThatWasRefusedIsTriedAgainAndOneThatWasEndedIsNot )
{
    WriteSound( "hum", MakeWav( Samples( 10, 1 ) ), "streamed 0\nlooped 1\nmaximum_instance_count 1" );
    WriteSound( "buzz", MakeWav( Samples( 10, 1 ) ), "synth_model_name \"pulsar\"" );
    Begin();
    const SoundPlayId other = PlaySoundByName( "hum" );
    Run( 1 );
    Add( SoundComponent{ .name = "hum", .is_spacial = false }, {} );
    Run( 100 );
    library->Stop( other );
    Run( 60 );
    EXPECT_GT( Run( 1 ).GetLeft(), 0 );

    Add( SoundComponent{ .name = "buzz", .is_spacial = false }, {} );
    Run( 3 );
    EXPECT_EQ( audio->GetActiveVoiceCount(), 2u );
    library->SetParameter( IdString( "buzz" ), "stop", 1 );
    Run( 500 );
    EXPECT_EQ( audio->GetActiveVoiceCount(), 1u );
}

TEST_F( WorldSounds, LoopsOfWhichTwoMayStartInASecondSoonPlayAll )
{
    WriteSound( "bee", MakeWav( Samples( 10, 1 ) ),
        "streamed 0\nlooped 1\nmaximum_instance_count 2\nlimit_period 1" );
    Begin();
    for ( int i = 0; i < 10; ++i )
        Add( SoundComponent{ .name = "bee", .is_spacial = false }, {} );
    Run( 10 );
    EXPECT_EQ( audio->GetActiveVoiceCount(), 2u );
    Run( 650 );
    EXPECT_EQ( audio->GetActiveVoiceCount(), 10u );
}

TEST_F( WorldSounds, ABurningTorchFollowsItsEditedFile )
{
    const std::string keys = "looped 1\nframes_per_buffer 2000\nvolume ";
    WriteSound( "brazier", MakeWav( Samples( 10, 16384 ) ), keys + "1" );
    Begin();
    Add( SoundComponent{ .name = "brazier", .is_spacial = false }, {} );
    EXPECT_EQ( Settle().GetLeft(), 0.5f );
    WriteSound( "brazier", "", keys + "0.5" );
    EXPECT_TRUE( RunUntil( [this] { return Run( 1 ).GetLeft() == 0.25f; } ) );
    EXPECT_EQ( audio->GetActiveVoiceCount(), 1u );
}

TEST_F( WorldSounds, WhatHasPlayedOnceBeginsAgainWhenItsFileMakesItALoop )
{
    WriteSound( "crackle", MakeWav( Samples( 480, 1000 ) ), "streamed 0" );
    Begin();
    Add( SoundComponent{ .name = "crackle", .is_spacial = false }, {} );
    Run( 5 );
    EXPECT_EQ( Run( 5 ).GetLeft(), 0 );
    WriteSound( "crackle", "", "streamed 0\nlooped 1" );
    EXPECT_TRUE( RunUntil( [this] { return Run( 1 ).GetLeft() > 0; } ) );
}

TEST_F( WorldSounds, ASilentTorchFollowsItsEditedFile )
{
    const auto write = [this]( const char* reach )
    {
        WriteSound( "lantern", MakeWav( Samples( 10, 1000 ) ),
            "streamed 0\nlooped 1\nreference_distance " + std::string( reach ) );
    };
    write( "2" );
    Begin();
    Add( SoundComponent{ "lantern" }, { 0, 0, 80 } );
    EXPECT_EQ( Settle().GetRight(), 0 );
    write( "40" );
    for ( int i = 0; i < 1000 && FindSoundDef( "lantern" )->referenceDistance != 40; ++i )
        std::this_thread::sleep_for( std::chrono::milliseconds( 5 ) );
    EXPECT_GT( Settle().GetRight(), 0 );
}

TEST_F( WorldSounds, AStreamedLoopComesBackWhenItsFileHasBeenWrittenAnew )
{
    const std::string bytes = MakeWav( Samples( cRate, 1000 ) );
    WriteSound( "stream", bytes, "looped 1\nframes_per_buffer 4000" );
    Begin();
    Add( SoundComponent{ .name = "stream", .is_spacial = false }, {} );
    EXPECT_GT( Settle( 10 ).GetLeft(), 0 );
    Write( "stream.wav", "" );
    EXPECT_TRUE( RunUntil( [this] { return Run( 1 ).GetLeft() == 0; } ) );
    Write( "stream.wav", bytes );
    EXPECT_TRUE( RunUntil( [this] { return Run( 1 ).GetLeft() > 0; } ) );
    reports.TakeAssertions();
}

TEST_F( WorldSounds, ALoopThatBeginsOrEndsAnotherSoundPlaysOnce )
{
    WriteSound( "ring", MakeWav( Samples( 1000, 300 ) ), "streamed 0\nlooped 1" );
    WriteSound( "knock", MakeWav( Samples( 1000, 300 ) ), "sound_machine_value 1" );
    Begin();
    for ( const char* const name : { "ring", "knock" } )
    {
        const Entity bell = Add( SoundComponent{ .start_name = name, .end_name = name }, {} );
        EXPECT_EQ( Run( 10 ).GetSounding().size(), 1000u );
        world->RemoveEntity( bell );
        EXPECT_EQ( Run( 10 ).GetSounding().size(), 1000u );
        EXPECT_EQ( audio->GetActiveVoiceCount(), 0u );
    }
}

TEST_F( WorldSounds, AClickIsHeardWhileTheEarsLeapFromTorchesToOthers )
{
    WriteSound( "candle", MakeWav( Samples( 10, 1 ) ), "streamed 0\nlooped 1\nreference_distance 2" );
    WriteSound( "tick", MakeWav( Samples( 10, 20000 ) ), "streamed 0" );
    Begin();
    for ( int i = 0; i < 400; ++i )
        Add( SoundComponent{ "candle" }, { i % 2 ? 1000.0f : 0.0f, 0, 10 } );
    Run( 10 );
    EXPECT_EQ( audio->GetActiveVoiceCount(), 200u );
    Move( ears, { 1000, 0, 0 } );
    world->Update( 0.01f, GetInlineExecutor() );
    PlaySoundByName( "tick" );
    EXPECT_GT( Run( 3 ).GetLeft(), 0.5f );
    Run( 20 );
    EXPECT_EQ( audio->GetActiveVoiceCount(), 200u );
}

TEST_F( WorldSounds, APulsarIsAnnouncedAndSteered )
{
    struct Listener final : SelfAware<Listener, System>
    {
        void Init( World& ) override
        {
            Subscribe<SoundSynthesizedCreatedEvent>( [this]( const SoundSynthesizedCreatedEvent& event )
                { announced.push_back( event.soundEntity ); } );
        }

        std::vector<Entity> announced;
    };

    WriteSound( "beacon", MakeWav( { 100 } ),
        "synth_model_name \"pulsar\"\nframes_per_buffer 1500\nsynth_parameters\n{\nlatency 0.125\n}" );
    Begin();
    const Listener& listener = world->AddSystem<Listener>();
    const Entity beacon = Add( SoundComponent{ .name = "beacon", .is_spacial = false }, { 999, 0, 0 } );
    const auto hearGap = [&]
    {
        Run( 10 );
        const std::vector<std::size_t> onsets = Run( 30 ).GetOnsets();
        return onsets.size() < 2 ? 0 : onsets[1] - onsets[0];
    };
    EXPECT_EQ( hearGap(), 6000u );
    world->GetComponent<SoundComponent>( beacon )->synth_model = { { { "latency", 0.0625f } }, true };
    EXPECT_EQ( hearGap(), 3000u );
    world->SendEvent( UpdateSynthesizerParamCmd{ "beacon", "stop", 1 } );
    EXPECT_EQ( hearGap(), 0u );
    EXPECT_THAT( listener.announced, ElementsAre( beacon ) );
}

TEST_F( WorldSounds, AnAlarmRemembersWhatItWasToldWhileNobodyHeardIt )
{
    WriteSound( "alarm", MakeWav( { 16384 } ),
        "synth_model_name \"pulsar\"\nframes_per_buffer 1500\nreference_distance 10\ngroup \"alarms\"" );
    Begin();
    g_soundMaxDistance.SetValue( 50 );
    const Math::Vector3 near( 0, 0, -5 ), far( 0, 0, -100 );
    const Entity alarms[] = { Add( SoundComponent{ "alarm" }, far ), Add( SoundComponent{ "alarms" }, far ) };
    const auto moveTo = [&]( const Math::Vector3& position )
    {
        for ( const Entity alarm : alarms )
            Move( alarm, position );
        Run( 20 );
    };
    const auto tell = [this]( const char* parameter, float value ) {
        world->SendEvent( UpdateSynthesizerParamCmd{ "alarm", parameter, value } );
    };
    Run( 60 ); // by then the group is known
    tell( "latency", 0.125f );
    tell( "stop", 1 );
    moveTo( near );
    EXPECT_EQ( Run( 100 ).GetLeft(), 0 );

    tell( "stop", 0 );
    Run( 60 );
    const std::vector<std::size_t> onsets = Run( 50 ).GetOnsets();
    ASSERT_GE( onsets.size(), 2u );
    EXPECT_EQ( onsets[1] - onsets[0], 6000u );

    tell( "stop", 1 );
    Run( 100 );
    PTree saved;
    TextSerializer writer( saved, TextSerializer::Mode::Writing );
    ASSERT_TRUE( world->Save( writer ) );
    TextSerializer reader( saved );
    ASSERT_TRUE( world->Load( reader ) );
    EXPECT_EQ( Run( 100 ).GetLeft(), 0 );
    EXPECT_EQ( world->GetComponent<SoundComponent>( alarms[0] )->synth_model.db.size(), 2u );
}

TEST_F( WorldSounds, AnAlarmThatIsSwitchedOnWhileItEndsRingsAgain )
{
    WriteSound(
        "siren", MakeWav( { 16384 } ), "synth_model_name \"pulsar\"\nsynth_parameters\n{\nlatency 0.1\n}" );
    Begin();
    const Entity siren = Add( SoundComponent{ .name = "siren", .is_spacial = false }, {} );
    Run( 50 );
    for ( const bool isByEvent : { true, false } )
    {
        for ( const float stop : { 1.0f, 0.0f } )
        {
            if ( isByEvent )
                world->SendEvent( UpdateSynthesizerParamCmd{ "siren", "stop", stop } );
            else
                world->GetComponent<SoundComponent>( siren )->synth_model = { { { "stop", stop } }, true };
            Run( 20 );
        }
        Run( 100 );
        EXPECT_GT( Run( 50 ).GetLeft(), 0 );
    }

    Write( "siren.wav", MakeWav( { 8192 } ) );
    EXPECT_TRUE( RunUntil( [this] { return Run( 20 ).GetLeft() == 0.25f; } ) );
}

TEST_F( WorldSounds, ASynthesiserThatThereIsNotIsToldOnce )
{
    WriteSound( "typo", MakeWav( { 1 } ), "synth_model_name \"pulsor\"" );
    Begin();
    Add( SoundComponent{ .name = "typo", .is_spacial = false }, {} );
    Run( 200 );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( "Error: unsupported synth model: pulsor" ) );
}

TEST_F( WorldSounds, SlipsInFilesAreToldOnceWithFileAndWord )
{
    WriteSound( "counter", MakeWav( { 1 } ),
        "synth_model_name \"geiger_counter\"\nsynth_parameters\n{\nmaximum_latency 1\nmin_latency 1\n}" );
    WriteSound( "moo", "" );
    WritePlaylist( "unsung", "la.ogg" );
    Write( "trackless.playlist", "MusicPlaylist\n{\ntrack\n{\n\"la.ogg\"\n}\n}\n" );
    testing::internal::CaptureStdout();
    Begin();
    for ( const char* const name : { "counter", "moo", "moo" } )
        PlaySoundByName( name );
    for ( const char* const name : { "unsung", "trackless" } )
    {
        library->GetMusicPlayer()->SelectPlaylist( name, 0 );
        Run( 10 );
    }
    std::fflush( stdout );
    const std::string log = testing::internal::GetCapturedStdout();
    for ( const char* const line :
        { "counter.sound: `maximum_latency` means nothing as `synth_parameters`\n",
            "sound moo: Error: Unable to open: moo.wav\n", "playlist unsung: Error: Unable to open: la.ogg\n",
            "playlist trackless: VORL_ASSERT( it != playlist.end() )\n" } )
        EXPECT_THAT( log, testing::HasSubstr( line ) );
    for ( const char* const word : { "maximum_latency", "moo.wav" } )
        EXPECT_EQ( log.find( word ), log.rfind( word ) ) << log;
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( "it != playlist.end()" ) );
}

TEST_F( WorldSounds, ACommandPlaysThroughItsOwnCallback )
{
    struct Ticks final : AudioBufferCallbackAbstract
    {
        bool FillBuffer( AudioBuffer& buffer, AudioSource& ) override
        {
            buffer.FillWithSilence();
            buffer.SetSample( buffer.GetFrameCount() - 1, float( ++count ) / 32768 );
            return count < 3;
        }

        int count = 0;
    };

    Write( "ticks.sound", "SoundDefResource\n{\nframes_per_buffer 1000\n}\n" );
    Begin();
    world->SendEvent( CreateSynthesizerCmd{ "ticks", MakeShared<Ticks>() } );
    EXPECT_THAT( Run( 15 ).GetSounding(), ElementsAre( 1, 2, 3 ) );
    EXPECT_EQ( audio->GetActiveVoiceCount(), 0u );
}

TEST_F( WorldSounds, MusicChangesItsPlaylistWhileAModifierLowersIt )
{
    Write( "calm.ogg", MakeOgg( Tone( 400, cRate ), 2 ) );
    Write( "wild.wav", MakeWav( Tone( 1000, cRate ) ) );
    WritePlaylist( "calm", "calm.ogg" );
    WritePlaylist( "wild", "wild.wav" );
    Begin();
    const auto expect = [&]( double hertz, float level )
    {
        const Heard heard = Settle( 10 );
        EXPECT_NEAR( heard.GetHertz(), hertz, 6 );
        EXPECT_NEAR( heard.GetRight(), level, level / 15 );
    };
    library->GetMusicPlayer()->SetVolume( 0.8f );
    library->GetMusicPlayer()->SelectPlaylist( "calm", 0 );
    expect( 400, 0.2f );
    const std::uint64_t speech = library->StartMixModifier(
        MakeShared<MixModifierDef>( "speech", Map<UtfString, float>{ { "music", 0.5f } } ), 0 );
    expect( 400, 0.1f );

    library->GetMusicPlayer()->SelectPlaylist( "wild", 0.4f );
    Run( 20 );
    EXPECT_NEAR( Run( 1 ).GetRight(), 0.05f, 0.005f );
    Run( 20 );
    expect( 1000, 0.1f );
    library->StopMixModifier( speech, 0 );
    expect( 1000, 0.2f );
}

TEST_F( WorldSounds, ANameThatLeadsNowhereIsToldOnceForEachBlueprintThatHasIt )
{
    Begin();
    const auto countTold = [&]
    {
        const Texts lines = reports.TakeLines();
        return std::ranges::count( lines, "Sound definition not found or empty: unheard under `name`" );
    };
    EntityTemplate lamp;
    lamp.AddComponent<SoundComponent>()->name = "unheard";
    for ( const char* const blueprint : { "lamp", "torch" } )
    {
        const ReadingScope scope( blueprint );
        SpawnFromTemplate( *world, lamp, {} );
        EXPECT_EQ( countTold(), 1 );
        SpawnFromTemplate( *world, lamp, {} );
    }
    Run( 4 );
    EXPECT_EQ( countTold(), 0 );
}

TEST_F( WorldSounds, BrokenFilesAreReportedAndTheRestPlaysOn )
{
    WriteSound( "drone", MakeWav( Samples( 10, 1 ) ), "looped 1" );
    WriteSound( "cut", MakeWav( Samples( 1000, 10 ) ).substr( 0, 50 ) );
    WriteSound( "prose", std::string( 300, 'a' ), "", ".ogg" );
    WriteSound( "huge",
        Riff( Chunk( "fmt ", Format() ) + "data" + Bytes( 0xFFFFFFF0u ) + Bytes( Samples{ 20 } ) ),
        "streamed 0" );
    WriteSound( "flat", MakeWav( { 30 } ), "roll_off_factor 0" );
    WriteSound( "still", MakeWav( { 30 } ), "pitch 0" );
    WritePlaylist( "lost", "nowhere.wav" );
    Begin();
    PlaySoundByName( "drone" );
    Run( 2 );
    library->GetMusicPlayer()->SelectPlaylist( "lost", 0 );
    const std::pair<const char*, int> sums[] = {
        { "cut", 30 }, { "prose", 0 }, { "prose", 0 }, { "huge", 20 }, { "flat", 0 }, { "still", 0 } };
    for ( const auto& [name, sum] : sums )
    {
        PlaySoundByName( name );
        int heard = 0;
        for ( const std::int16_t sample : Run( 4 ).GetSounding() )
            heard += sample;
        EXPECT_EQ( heard, 4 * 480 + sum ) << name;
    }
    EXPECT_THAT( reports.TakeLines(),
        testing::AllOf( Has( "shorter than its header says: cut.wav" ),
            Has( "shorter than its header says: huge.wav" ), Has( "Error: Unable to open: prose.ogg" ),
            Has( "Error: Unable to open: nowhere.wav" ) ) );
    EXPECT_THAT( reports.TakeAssertions(),
        testing::AllOf( Has( "openCallbackRet == 0" ), Has( "roll_off_factor" ), Has( "pitch" ) ) );
}

} // namespace
