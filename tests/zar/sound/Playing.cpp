#include "SoundTest.h"

#include <numeric>
#include <set>
#include <thread>

#include <vorl/sound/AudioSource.h>
#include <vorl/sound/MixModifiers.h>
#include <vorl/sound/detail/AudioBuffer.h>
#include <vorl/sound/detail/AudioManager.h>

using namespace Vorl;
using testing::ElementsAre;

namespace
{

/// 1, 2, 3 and so on, so that every frame that is lost or comes twice shows.
Samples Count( std::size_t frames )
{
    Samples samples( frames );
    std::iota( samples.begin(), samples.end(), 1 );
    return samples;
}

using Playing = SoundTest;

TEST_F( Playing, EveryFrameComesOnceFromTheStartTimeOn )
{
    const Samples samples = Count( 7201 ); // one frame into a block
    const auto whole = Define( "whole.wav", MakeWav( samples ) );
    const auto streamed = Define( "streamed.wav", MakeWav( samples ), true );
    Open();
    for ( const auto& definition : { whole, streamed, whole } )
        for ( const int first : { 0, 3000 } )
        {
            const SoundPlayId id = library->Play( definition, float( first ) / cRate );
            const Samples before = Run( 4 ).GetSounding();
            library->Pause( id );
            Run( 1 );
            EXPECT_EQ( Run( 3 ).GetLeft(), 0 );
            library->Resume( id );
            const Samples after = Run( 20 ).GetSounding();
            // Between them lies the block that faded out, and the next one fades in.
            EXPECT_TRUE( std::ranges::equal( before, std::span( samples ).subspan( first, before.size() ) ) );
            const std::size_t rest = samples.size() - first - before.size() - 2 * 480;
            EXPECT_NEAR( after.size(), rest + 480, 1 );
            EXPECT_TRUE(
                std::ranges::equal( std::span( after ).last( rest ), std::span( samples ).last( rest ) ) );
            EXPECT_TRUE( IsOver( id ) );
        }
    EXPECT_EQ( audio->GetActiveVoiceCount(), 0u );
    EXPECT_EQ( audio->GetReleasedVoiceCount(), 1u );
}

TEST_F( Playing, ASlowLoaderLosesNothing )
{
    const auto definition = Define( "long.wav", MakeWav( Count( 20000 ) ), true );
    definition->framesPerBuffer = 300;
    Open( true );
    library->Stop( library->Play( definition ) ); // its buffers are filled too late
    const SoundPlayId id = library->Play( definition );
    Samples heard;
    while ( !IsOver( id ) )
    {
        for ( const std::int16_t sample : Run( 1 ).GetSounding() )
            heard.push_back( sample );
        std::this_thread::yield();
    }
    EXPECT_TRUE( heard == Count( 20000 ) );
}

TEST_F( Playing, LoopsStopAsTheirModeSays )
{
    const auto loop = Define( "loop.wav", MakeWav( Count( 700 ) ), true );
    loop->looped = true;
    Open();
    for ( const std::uint32_t mode : { SoundDef::cStopAtOnce, SoundDef::cStopAfterPass } )
    {
        loop->stopMode = mode;
        const SoundPlayId id = library->Play( loop );
        int frame = 0;
        onFrame = [&] { ++frame == 20 ? library->Stop( id ) : void(); };
        Samples heard = Run( 40 ).GetSounding();
        if ( mode == SoundDef::cStopAtOnce )
        {
            EXPECT_NEAR( heard.size(), 20 * 480, 5 );
            heard.resize( 19 * 480 ); // without the block that fades out
        }
        else
            EXPECT_EQ( heard.back(), 700 );
        for ( std::size_t i = 0; i < heard.size(); ++i )
            ASSERT_EQ( heard[i], i % 700 + 1 );
        EXPECT_TRUE( IsOver( id ) );
    }
    onFrame = nullptr;

    const SoundPlayId starting = library->Play( loop ), paused = library->Play( loop );
    library->Stop( starting );
    Run( 3 );
    library->Pause( paused );
    library->Stop( paused );
    Run( 2 );
    EXPECT_TRUE( IsOver( starting ) && IsOver( paused ) );
}

TEST_F( Playing, AStreamWhoseFileHasGoneGivesItsVoiceBack )
{
    const auto loop = Define( "gone.wav", MakeWav( Count( 700 ) ), true );
    loop->looped = true;
    Open();
    library->Precache( loop );
    Run( 1 );
    reports.TakeLines();
    Write( "gone.wav", "" );
    const SoundPlayId id = library->Play( loop );
    EXPECT_EQ( Run( 3 ).GetLeft(), 0 );
    EXPECT_TRUE( IsOver( id ) );
    EXPECT_EQ( audio->GetActiveVoiceCount(), 0u );
    // A play that falls into the very change leaves it to the next one to tell.
    EXPECT_TRUE( RunUntil(
        [&] { return library->Play( loop ), testing::Value( reports.TakeLines(), Has( ": gone.wav" ) ); } ) );
    reports.TakeAssertions();
}

TEST_F( Playing, PitchVolumeAndFormatAreHeard )
{
    const auto tone = Define( "tone.ogg", MakeOgg( Tone( 500, 22050, 22050 ), 2, 22050 ), true );
    tone->pitch = 2;
    tone->volume = 0.5f;
    const auto wide = Define( "16.wav", MakeWav( Samples( 100, 8192 ) ) );
    const auto narrow = Define( "8.wav",
        Riff( Chunk( "fmt ", Format( 1, cRate, 8 ) ) + Chunk( "data", std::string( 100, '\xC0' ) ) ) );
    Open();
    const SoundPlayId id = library->Play( tone );
    library->SetVolume( id, 0.5f );
    Run( 2 );
    const Heard heard = Run( 30 );
    EXPECT_NEAR( heard.GetHertz(), 1000, 5 );
    EXPECT_NEAR( heard.GetRight(), 0.125f, 0.01f );
    library->Stop( id );
    Run( 2 );

    for ( const auto& [definition, level] :
        { std::pair( wide, 8192 ), { narrow, 16384 }, { narrow, 16384 } } )
    {
        library->Play( definition );
        EXPECT_EQ( Run( 3 ).GetSounding(), Samples( 100, std::int16_t( level ) ) );
    }
}

TEST_F( Playing, NoSampleComesTwiceInARow )
{
    const auto steps = Define( "1.wav", MakeWav( { 1 } ) );
    for ( const std::int16_t level : { 2, 3 } )
        steps->AddEntry(
            Define( ( std::to_string( level ) + ".wav" ).c_str(), MakeWav( { level } ) )->PickEntry() );
    EXPECT_FALSE( steps->AddEntry( "2.wav" ) );
    Open();
    library->Precache( steps );
    onFrame = [&] { library->Play( steps ); };
    const Samples heard = Run( 60 ).GetSounding();
    EXPECT_EQ( std::ranges::adjacent_find( heard ), heard.end() );
    EXPECT_THAT( std::set( heard.begin(), heard.end() ), ElementsAre( 1, 2, 3 ) );
    EXPECT_THAT( reports.TakeLines(), testing::Not( Has( "Missing precache" ) ) );
}

TEST_F( Playing, LimitsCountWhatPlaysOrWhatHasStarted )
{
    const auto sound = Define( "one.wav", MakeWav( Samples( 900, 1 ) ) );
    const auto pair = MakeShared<SoundGroupDef>( 2u );
    Open( false, 4 );
    const auto countPlaying = [&]( SharedPtr<const SoundGroupDef> group = {} )
    {
        for ( int i = 0; i < 6; ++i )
            library->Play( sound, 0, group );
        return std::lround( Run( 3 ).GetLeft() * 32768 );
    };
    EXPECT_EQ( countPlaying(), 4 );
    EXPECT_EQ( countPlaying( pair ), 2 );
    sound->maximumInstanceCount = 3;
    EXPECT_EQ( countPlaying(), 3 );
    sound->limitPeriod = 0.1f;
    EXPECT_EQ( countPlaying(), 3 );
    EXPECT_EQ( countPlaying(), 0 );
    Run( 5 );
    EXPECT_EQ( countPlaying(), 3 );
}

TEST_F( Playing, ASoundThatIsResumedAsItEndsIsOver )
{
    const auto click = Define( "click.wav", MakeWav( { 1 } ) );
    Open();
    const SoundPlayId id = library->Play( click );
    Run( 1 );
    library->Resume( id );
    EXPECT_EQ( Run( 2 ).GetLeft(), 0 );
    EXPECT_TRUE( IsOver( id ) );
}

TEST_F( Playing, ThreadsGetIdsOfTheirOwn )
{
    Open();
    std::vector<SoundPlayId> ids( 400 );
    {
        std::vector<std::jthread> threads;
        for ( int first = 0; first < 4; ++first )
            threads.emplace_back(
                [&, first]
                {
                    for ( std::size_t i = first; i < ids.size(); i += 4 )
                        library->Stop( ids[i] = library->Play( nullptr ) );
                } );
        Run( 3 );
    }
    EXPECT_EQ( std::set( ids.begin(), ids.end() ).size(), 400u );
    EXPECT_EQ( std::ranges::min( ids ), 1u );
}

TEST_F( Playing, ASourceThatChangesItsSubmixGivesItsVoiceBack )
{
    const auto loop = Define( "loop.wav", MakeWav( Samples( 100, 1 ) ) );
    loop->looped = true;
    Open( false, 6 );
    AudioManager manager( *audio );
    const SharedPtr<AudioSource> source = manager.CreateSource( loop, {} ),
                                 second = manager.CreateSource( loop, {} );
    EXPECT_EQ( audio->Play( source, 1, 0, 0 ), AudioAbstract::PlayResult::Started );
    EXPECT_EQ( audio->Play( second, 0, 0, 0 ), AudioAbstract::PlayResult::Failed )
        << "five are kept from the master";
    EXPECT_TRUE( audio->AssignChannel( *source, 2, 0 ) );
    EXPECT_EQ( audio->GetActiveVoiceCount(), 1u );
    EXPECT_EQ( Run( 1 ).GetLeft(), 0 );
}

TEST_F( Playing, ASoundMachineOverlapsItsCopiesAndClamps )
{
    const auto machine = Define( "machine.wav", MakeWav( Samples( 54000, 20000 ) ) );
    machine->soundMachineValue = 1;
    Open();
    library->Play( machine );
    const Samples heard = Run( 221 ).GetSounding();
    ASSERT_EQ( heard.size(), 220u * 480 );
    for ( std::size_t i = 0; i < heard.size(); ++i )
        ASSERT_EQ( heard[i], i >= cRate && i % cRate < 6000 ? 32767 : 20000 ) << i;
}

TEST_F( Playing, APulsarKeepsTimeAndEndsAfterItsLastPulse )
{
    const auto pulsar = Define( "pulse.wav", MakeWav( Samples( 2500, 100 ) ) );
    pulsar->synthModelName = "pulsar";
    pulsar->synthParameters.Put( "latency", 0.5f );
    Open();
    const SoundPlayId id = library->PlayCustom( pulsar, { { "latency", 0.125f } } );
    Run( 1 );
    int frame = 0;
    onFrame = [&]
    {
        if ( ++frame == 20 )
            library->SetParameter( id, "latency", 0.25f );
        if ( frame == 70 )
            library->SetParameter( pulsar->name, "stop", 1 );
    };
    const Heard heard = Run( 100 );
    EXPECT_THAT( heard.GetOnsets(), ElementsAre( 0, 6000, 18000, 30000 ) );
    EXPECT_EQ( heard.GetSounding().size(), 4u * 2500 );
    EXPECT_TRUE( IsOver( id ) );
}

TEST_F( Playing, AGeigerCounterClicksWithinItsBounds )
{
    const auto counter = Define( "tick.wav", MakeWav( { 100 } ) ),
               broken = Define( "tick.ogg", MakeOgg( Tone( 440, 500 ) ) );
    counter->synthModelName = broken->synthModelName = "geiger_counter";
    Open();
    library->PlayCustom( broken, {} );
    library->PlayCustom( counter, { { "min_latency", 0.01f }, { "max_latency", 0.03f } } );
    const std::vector<std::size_t> onsets = Run( 60 ).GetOnsets();
    std::set<std::size_t> gaps;
    for ( std::size_t i = 1; i < onsets.size(); ++i )
        gaps.insert( onsets[i] - onsets[i - 1] );
    ASSERT_GT( gaps.size(), 5u );
    EXPECT_GE( *gaps.begin(), 479u );
    EXPECT_LE( *gaps.rbegin(), 1440u );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "fileFormat == Vorl::FILE_FORMAT_WAV" } );
}

TEST_F( Playing, AFastGeigerCounterKeepsItsRateAndSoonTakesUpAnother )
{
    const auto counter = Define( "tick.wav", MakeWav( { 100 } ) );
    counter->synthModelName = "geiger_counter";
    counter->framesPerBuffer = SoundDef().framesPerBuffer;
    Open();
    const SoundPlayId id =
        library->PlayCustom( counter, { { "min_latency", 0.0125f }, { "max_latency", 0.0125f } } );
    Run( 1 );
    for ( int second = 0; second < 4; ++second )
        EXPECT_NEAR( Run( 100 ).GetOnsets().size(), 80, 1 );
    library->SetParameter( id, "max_latency", 0.1f );
    library->SetParameter( id, "min_latency", 0.1f );
    Run( 40 );
    EXPECT_NEAR( Run( 100 ).GetOnsets().size(), 10, 1 );
}

TEST_F( Playing, ModifiersFadeAndMultiplyWithTheVolumeThatWasSet )
{
    const auto hum = Define( "hum.wav", MakeWav( Samples( 100, 16000 ) ) );
    hum->looped = true;
    Open();
    audio->SetSubmixVolume( "sfx", 0.5f );
    library->Play( hum );
    const auto start = [&]( float gain, float fadeTime )
    {
        return library->StartMixModifier(
            MakeShared<MixModifierDef>( "", Map<UtfString, float>{ { "sfx", gain } } ), fadeTime );
    };
    const auto step = [&]
    {
        library->Update( 0 );
        audio->OnTick( 0.25f );
        return std::lround( XAudio2::GetHost().Render( 480 ).back() * 32768 );
    };
    const std::uint64_t slow = start( 0.5f, 1 );
    for ( const int level : { 8000, 7000, 6000, 5000, 4000 } )
        EXPECT_EQ( step(), level );
    const std::uint64_t sudden = start( 0.4f, 0 );
    EXPECT_EQ( step(), 1600 );
    EXPECT_EQ( audio->GetSubmixVolume( "sfx" ), 0.5f );
    library->StopMixModifier( sudden, 0 );
    library->StopMixModifier( slow, 0.5f );
    for ( const int level : { 6000, 8000, 8000 } )
        EXPECT_EQ( step(), level );
}

TEST_F( Playing, AFaultyModifierIsReportedOnceAndItsOtherGainsCount )
{
    const auto hum = Define( "hum.wav", MakeWav( Samples( 100, 16384 ) ) );
    hum->looped = true;
    Open();
    library->Play( hum );
    library->StartMixModifier(
        MakeShared<MixModifierDef>(
            "speech", Map<UtfString, float>{ { "sfx", 0.5f }, { "musik", 0.5f }, { "event", 2.0f } } ),
        0 );
    Run( 5 );
    EXPECT_EQ( Run( 5 ).GetLeft(), 0.25f );
    EXPECT_THAT( reports.TakeAssertions(), testing::UnorderedElementsAre( testing::HasSubstr( "`musik`" ),
                                               testing::HasSubstr( "not from 0 to 1: 2" ) ) );
}

} // namespace
