#include <vorl/sound/detail/AudioLoader.h>

#include <vorl/io/Path.h>
#include <vorl/io/RamStream.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/sound/AudioSource.h>
#include <vorl/sound/detail/AudioFileOgg.h>
#include <vorl/sound/detail/AudioFileWav.h>
#include <vorl/sound/detail/AudioLoaderWorker.h>
#include <vorl/sound/detail/SoundLog.h>
#include <vorl/vfs/Vfs.h>
#include <vorl/vfs/VfsStream.h>

namespace Vorl
{

namespace
{

UniquePtr<AudioFile> CreateAudioFile(
    AudioFileFormat format, SharedPtr<SeekableStream> stream, SharedPtr<AudioFileMetadata> metadata )
{
    if ( format == FILE_FORMAT_OGG )
        return MakeUnique<AudioFileOgg>( std::move( stream ), std::move( metadata ) );
    if ( format == FILE_FORMAT_WAV )
        return MakeUnique<AudioFileWav>( std::move( stream ), std::move( metadata ) );
    return nullptr;
}

} // namespace

AudioLoader::AudioLoader( Vfs* vfs, bool threaded )
    : m_vfs( vfs )
{
    if ( threaded )
        m_worker = MakeUnique<AudioLoaderWorkerThreaded>( *this );
    else
        m_worker = MakeUnique<AudioLoaderWorker>( *this );
}

AudioLoader::~AudioLoader() = default;

template<class Value>
SharedPtr<Value> AudioLoader::Find( const Cache<Value>& cache, const UtfString& path )
{
    const std::lock_guard lock( m_cacheMutex );
    const auto found = cache.find( path );
    return found == cache.end() ? nullptr : found->second;
}

template<class Value>
void AudioLoader::Store( Cache<Value>& cache, const UtfString& path, SharedPtr<Value> value )
{
    const std::lock_guard lock( m_cacheMutex );
    cache[path] = std::move( value );
}

SharedPtr<const AudioFileMetadata> AudioLoader::GetMetadata( UtfStringView name )
{
    SharedPtr<const AudioFileMetadata> metadata = Find( m_metadata, ToNativePath( name ) );
    if ( !metadata )
    {
        const ProfilerScope zone( "OpenAudioFile" );
        if ( const UniquePtr<AudioFile> file = OpenAudioFile( name, false ) )
            metadata = file->GetMetadata();
    }
    return metadata && metadata->size > 0 ? metadata : nullptr;
}

UniquePtr<AudioFile> AudioLoader::OpenAudioFile( UtfStringView name, bool preload )
{
    const UtfString path = ToNativePath( name );
    const SharedPtr<AudioFileMetadata> known = Find( m_metadata, path );
    SharedPtr<SeekableStream> stream;
    if ( preload )
        stream = GetRamStream( path );
    else
        stream = MakeShared<VfsStream>( m_vfs, path, known ? known->fileSize : 0 );

    UniquePtr<AudioFile> file;
    if ( stream )
        file = CreateAudioFile( GetFileFormat( path ), std::move( stream ), known );
    else
        Assert( "memStream.GetSize() != 0" );
    if ( !file || !file->GetMetadata() )
    {
        SoundLog( "Error: Unable to open: ", name );
        return nullptr;
    }
    if ( !known )
    {
        if ( file->GetMetadata()->isCutShort )
            SoundLog( "Warning: audio file is shorter than its header says: ", name );
        Store( m_metadata, path, file->GetMetadata() );
    }
    return file;
}

SharedPtr<RamStream> AudioLoader::GetRamStream( UtfStringView name )
{
    const UtfString path = ToNativePath( name );
    SharedPtr<const RamStream> bytes = Find( m_preloaded, path );
    if ( !bytes )
    {
        MemoryStream file;
        if ( m_vfs->RequestAndWait( path, &file ).error != VfsError::None || file.GetSize() == 0 )
            return nullptr;
        bytes = MakeShared<RamStream>( std::move( file ) );
        Store( m_preloaded, path, bytes );
    }
    return MakeShared<RamStream>( *bytes );
}

void AudioLoader::PushJob( AudioLoaderJob job )
{
    m_worker->Load( std::move( job ) );
}

void AudioLoader::ProcessQueue()
{
    const ProfilerScope zone( "AudioLoader" );
    for ( const AudioLoaderJob& job : m_worker->TakeFinished() )
        if ( const auto source = job.source.lock() )
        {
            if ( job.failed )
                source->NotifyReadError( job.play );
            else
                source->NotifyDataRequestDone( job.play );
        }
}

} // namespace Vorl
