#pragma once

#include "SoundFiles.h"

#include <fstream>
#include <thread>

#include <gmock/gmock.h>

#include <platform/xaudio2/Host.h>
#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>
#include <vorl/sound/SoundLibrary.h>
#include <vorl/sound/definition/SoundDef.h>
#include <vorl/sound/detail/xaudio2/AudioXAudio2.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>

namespace Vorl
{

using namespace SoundFiles;
using PlayState = SoundLibrary::PlayState;

/// What two speakers got.
struct Heard
{
    /// The loudest sample on either side.
    float GetLeft() const { return GetPeak( left ); }

    float GetRight() const { return GetPeak( right ); }

    /// Of the left side.
    double GetHertz() const
    {
        int crossings = 0;
        for ( std::size_t i = 1; i < left.size(); ++i )
            crossings += ( left[i - 1] < 0 ) != ( left[i] < 0 );
        return crossings / 2.0 * cRate / double( left.size() );
    }

    /// The frames at which the left side rises from silence.
    std::vector<std::size_t> GetOnsets() const
    {
        std::vector<std::size_t> onsets;
        for ( std::size_t i = 0; i < left.size(); ++i )
            if ( left[i] != 0 && ( i == 0 || left[i - 1] == 0 ) )
                onsets.push_back( i );
        return onsets;
    }

    /// The samples of the left side that are not silent.
    Samples GetSounding() const
    {
        Samples samples;
        for ( const float sample : left )
            if ( sample != 0 )
                samples.push_back( std::int16_t( std::lround( sample * 32768 ) ) );
        return samples;
    }

    static float GetPeak( const std::vector<float>& samples )
    {
        float peak = 0;
        for ( const float sample : samples )
            peak = std::max( peak, std::abs( sample ) );
        return peak;
    }

    /// Lets 10 ms pass in the mixer.
    void Listen()
    {
        const std::vector<float> samples = XAudio2::GetHost().Render( cRate / 100 );
        for ( std::size_t i = 0; i < samples.size(); ++i )
            ( i % 2 ? right : left ).push_back( samples[i] );
    }

    std::vector<float> left;
    std::vector<float> right;
};

/// A stereo device that is driven by hand, its library, and a folder of files. A test writes those, and then opens.
struct SoundTest : testing::Test
{
    void Write( const std::string& name, const std::string& bytes ) const
    {
        std::ofstream( folder / name ) << bytes;
    }

    /// A definition with one file, which has its name.
    SharedPtr<SoundDef> Define( const char* name, const std::string& bytes, bool streamed = false ) const
    {
        Write( name, bytes );
        const auto definition = MakeShared<SoundDef>( name );
        definition->AddEntry( name );
        definition->streamed = streamed;
        definition->framesPerBuffer = 2000;
        return definition;
    }

    void Open( bool threaded = false, std::uint16_t voices = 250,
        const XAudio2::Device& device = { XAudio2::Drive::Hand } )
    {
        vfs.AddAndWait( VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( folder / "" ) } } } );
        XAudio2::GetHost().Reset( device );
        audio.emplace( &vfs, voices );
        ASSERT_EQ( audio->Initialize( { .soundEnabled = threaded } ), 0 );
        library.emplace( *audio );
    }

    /// Frames of 10 ms.
    Heard Run( int frames )
    {
        Heard heard;
        for ( int i = 0; i < frames; ++i )
        {
            audio->OnTick( 0.01f );
            library->Update( 0.01f );
            if ( onFrame )
                onFrame();
            heard.Listen();
        }
        return heard;
    }

    /// Lets frames pass until it holds, as the file system takes its time to notice a change. False when it never does.
    template<class Condition>
    bool RunUntil( Condition holds )
    {
        for ( int i = 0; i < 1000; ++i )
        {
            if ( holds() )
                return true;
            Run( 1 );
            std::this_thread::sleep_for( std::chrono::milliseconds( 5 ) );
        }
        return false;
    }

    bool IsOver( SoundPlayId id ) const { return library->GetPlayState( id ) == PlayState::Over; }

    static auto Has( const char* text ) { return testing::Contains( testing::HasSubstr( text ) ); }

    TemporaryFolder folder;
    ReportRecorder reports;
    Vfs vfs;
    std::optional<AudioXAudio2> audio;
    std::optional<SoundLibrary> library;
    std::function<void()> onFrame;
};

} // namespace Vorl
