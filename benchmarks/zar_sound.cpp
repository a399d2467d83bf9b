#include <benchmark/benchmark.h>

#include <fstream>

#include <support/TemporaryFolder.h>
#include <zar/sound/SoundFiles.h>

#include <vorl/sound/AudioSource.h>
#include <vorl/sound/detail/AudioLoader.h>
#include <vorl/sound/detail/AudioLoaderStream.h>
#include <vorl/sound/detail/AudioNull.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>

using namespace Vorl;

namespace
{

constexpr const char* cTrack = "track.ogg";

/// Twenty seconds of a noisy tone in stereo, and a loader that works on the calling thread.
struct Setting
{
    Setting()
    {
        SoundFiles::Samples samples = SoundFiles::Tone( 440, 20 * SoundFiles::cRate );
        unsigned number = 1;
        for ( std::int16_t& sample : samples )
            sample += std::int16_t( ( number = number * 1664525 + 1013904223 ) >> 21 );
        std::ofstream( folder / cTrack ) << SoundFiles::MakeOgg( samples, 2 );
        vfs.AddAndWait( VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( folder / "" ) } } } );
        audio.Initialize( { .soundEnabled = false } );
        metadata = audio.GetLoader().GetMetadata( cTrack );
    }

    TemporaryFolder folder;
    Vfs vfs;
    AudioNull audio{ &vfs };
    SharedPtr<const AudioFileMetadata> metadata;
};

void DecodeOggInOneGo( benchmark::State& state )
{
    Setting setting;
    AudioBuffer buffer( setting.metadata->format, setting.metadata->size );
    for ( auto _ : state )
    {
        buffer.Clear();
        buffer.Fill( *setting.audio.GetLoader().OpenAudioFile( cTrack, false ) );
    }
}

void StreamOggThroughLoader( benchmark::State& state )
{
    Setting setting;
    AudioLoader& loader = setting.audio.GetLoader();
    const AudioFormat format = setting.metadata->format;
    const auto definition = MakeShared<SoundDef>();
    const SharedPtr<AudioSource> source = setting.audio.CreateStreamSource( definition, format );
    const auto buffer =
        MakeShared<AudioBuffer>( format, definition->framesPerBuffer * format.GetAlignment() );
    for ( auto _ : state )
        for ( AudioLoaderStream stream( cTrack, *setting.metadata ); !stream.IsEnd(); loader.ProcessQueue() )
        {
            buffer->Clear();
            AudioLoaderJob job = stream.BeginJob( buffer );
            job.source = source;
            job.play = 1; // not the source's, which so drops what it has not asked for
            stream.Plan( job );
            loader.PushJob( std::move( job ) );
        }
}

BENCHMARK( DecodeOggInOneGo )->Unit( benchmark::kMillisecond )->MeasureProcessCPUTime();
BENCHMARK( StreamOggThroughLoader )->Unit( benchmark::kMillisecond )->MeasureProcessCPUTime();

} // namespace
