#include "SoundTest.h"

#include <filesystem>
#include <thread>

#include <zar/application/TestApplication.h>

#include <vorl/sound/InitSound.h>

using namespace Vorl;
using XAudio2::GetHost;

namespace
{

using Devices = SoundTest;

std::ptrdiff_t CountThreads()
{
    return std::distance( std::filesystem::directory_iterator( "/proc/self/task" ), {} );
}

std::uint64_t GetSampleBytes()
{
    AllocatorStats stats;
    const std::lock_guard lock( GetProfilingAllocatorList().mutex );
    for ( const ProfilingAllocator* allocator : GetProfilingAllocatorList().allocators )
        if ( allocator->GetName() == std::string_view( "audio" ) )
            allocator->GetStats( stats );
    return stats.totalBytes;
}

TEST_F( Devices, TheApplicationRunsWithAnyDevice )
{
    setenv( "HOME", ( folder / "" ).c_str(), true );
    const auto loop = Define( "loop.wav", MakeWav( Samples( 100, 16384 ) ) );
    loop->looped = true;
    const std::tuple<bool, const char*, float, std::size_t> cases[] = { { true, "", 0.5f, 0 },
        { false, "", 0, 0 }, { true, "CreateMasteringVoice", 0, 1 }, { true, "XAudio2Create", 0, 2 },
        { true, "CoCreateInstance", 0.5f, 0 }, { true, "CreateSourceVoice", 0, 1 }, { true, "Start", 0, 1 },
        { true, "SubmitSourceBuffer", 0, 1 } };
    for ( const auto& [isEnabled, failingCall, level, assertions] : cases )
    {
        GetHost().Reset( { XAudio2::Drive::Hand } );
        GetHost().Fail( failingCall, -7 );
        SoundPlayId id = 0;
        Heard heard;
        TestApplication::Execute(
            [&]( TestApplication& )
            {
                GetVfs()->AddAndWait(
                    VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( folder / "" ) } } } );
                InitSound( { .soundEnabled = isEnabled } );
                id = GetSoundLibrary()->Play( loop );
            },
            [&]( TestApplication& application )
            {
                heard.Listen();
                EXPECT_EQ(
                    GetSoundLibrary()->GetPlayState( id ), level ? PlayState::Begun : PlayState::Over );
                application.RequestExit();
            } );
        EXPECT_EQ( heard.GetLeft(), level ) << failingCall;
        EXPECT_EQ( reports.TakeAssertions().size(), assertions ) << failingCall;
        EXPECT_EQ( GetSoundLibrary(), nullptr );
        EXPECT_EQ( GetHost().GetVoiceCount(), 0u );
    }
}

TEST_F( Devices, ALostDeviceLetsSoundsEndAndStartsNoMore )
{
    const auto stream = Define( "stream.wav", MakeWav( Samples( 9000, 1 ) ), true ),
               loop = Define( "loop.wav", MakeWav( { 1 } ) );
    loop->looped = true;
    Open();
    const SoundPlayId before = library->Play( stream );
    library->Play( loop );
    EXPECT_GT( Run( 3 ).GetLeft(), 0 );
    GetHost().ChangeDefaultDevice( u"Kopfhörer" );
    GetHost().LoseDevice( XAudio2::XAUDIO2_E_DEVICE_INVALIDATED );
    const SoundPlayId after = library->Play( loop );
    EXPECT_EQ( Run( 25 ).GetLeft(), 0 );
    EXPECT_TRUE( IsOver( before ) && IsOver( after ) );
    GetHost().RaiseVoiceError( -7 );
    EXPECT_THAT( reports.TakeAssertions(),
        testing::UnorderedElementsAre( "VoiceErrror -7 sound loop.wav", "VoiceErrror -7 sound " ) );

    library.reset();
    audio.reset();
    EXPECT_THAT( reports.TakeLines(), testing::AllOf( Has( "New default audio device: Kopfhörer" ),
                                          Has( "Error: audio device invalidated" ),
                                          Has( "Audio shutdown finished successfully in ~0ms" ) ) );
    EXPECT_EQ( GetHost().GetVoiceCount(), 0u );
}

TEST_F( Devices, ALoopThatNeverStopsEndsWithTheDevice )
{
    const auto loop = Define( "loop.wav", MakeWav( { 1 } ), true );
    loop->looped = true;
    loop->stopMode = 2;
    Open();
    const SoundPlayId id = library->Play( loop );
    Run( 3 );
    library->Stop( id );
    EXPECT_EQ( Run( 20 ).GetSounding().size(), 20u * 480 );
    library.reset();
    audio.reset();
    EXPECT_THAT( reports.TakeLines(), Has( "Warning: audio shutdown timed out!" ) );
    EXPECT_EQ( GetHost().GetVoiceCount(), 0u );
}

TEST_F( Devices, ItMayEndWhileFilesAreReadAhead )
{
    const auto sound = Define( "long.ogg", MakeOgg( Tone( 440, cRate / 2 ) ) );
    for ( int round = 0; round < 5; ++round )
    {
        Open( true );
        library->Precache( sound );
        Run( 1 );
        std::this_thread::sleep_for( std::chrono::microseconds( 200 * round ) );
        library.reset();
        audio.reset();
        EXPECT_EQ( sound.use_count(), 1 );
    }
}

TEST_F( Devices, VolumesAreKeptInRangeAndShown )
{
    Open();
    audio->SetMasterVolume( 1.5f );
    audio->SetSubmixVolume( "music", 0.5f );
    EXPECT_EQ( audio->GetSubmixIndex( "music" ), 2 );
    EXPECT_EQ( audio->GetSubmixIndex( "master" ), 0 );
    EXPECT_EQ( reports.TakeAssertions(),
        ( Texts{ "Warning: Setting volume out of range: 1.5", "Error: invalid submix name: master" } ) );
    EXPECT_THAT( audio->GetVolumeReport().c_str(),
        testing::AllOf( testing::StartsWith( "\n              Master [--------------#]" ),
            testing::HasSubstr( "music [-------#-------]" ) ) );
}

TEST_F( Devices, TenThousandSoundsLeaveNothingBehind )
{
    const std::string wav = MakeWav( Samples( 300, 1 ) );
    const SharedPtr<SoundDef> sounds[] = {
        Define( "whole.wav", wav ), Define( "stream.wav", wav, true ), Define( "pulse.wav", wav ) };
    sounds[2]->synthModelName = "pulsar";
    Open( true, 250, { XAudio2::Drive::Clock } );
    library->SetListeners( { AudioListener() } );
    const auto play = [&]( int count )
    {
        std::vector<SoundPlayId> ids;
        while ( count > 0 || !ids.empty() )
        {
            for ( ; count > 0 && ids.size() < 200; --count )
            {
                SoundPlayOptions options{ .parameters = AudioSynthParameters{ { "latency", 0.01f } } };
                if ( count % 2 )
                    options.position = Math::Vector3( 1, 0, 1 );
                ids.push_back( library->Play( sounds[count % 3], options ) );
                library->SetParameter( ids.back(), "stop", 1 );
            }
            Run( 1 );
            for ( const SoundPlayId id : ids )
                if ( id % 7 == 0 )
                    library->Stop( id );
            std::erase_if( ids, [&]( SoundPlayId id ) { return IsOver( id ); } );
            std::this_thread::sleep_for( std::chrono::milliseconds( 2 ) );
        }
        // The worker's jobs are done in their order, so all are when this one is.
        for ( const SoundPlayId id = library->Play( sounds[1] ); !IsOver( id ); std::this_thread::yield() )
            Run( 1 );
        audio->ReleaseCachedVoices();
        return std::tuple( GetHost().GetVoiceCount(), CountThreads(), GetSampleBytes(), sounds[0].use_count(),
            sounds[1].use_count(), sounds[2].use_count() );
    };
    for ( const auto& sound : sounds )
        sound->framesPerBuffer = 256;
    const auto before = play( 6 );
    EXPECT_EQ( std::get<2>( before ), 600u );
    EXPECT_EQ( play( 10000 ), before );
}

} // namespace
