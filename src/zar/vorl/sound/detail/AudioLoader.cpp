#include <vorl/sound/detail/AudioLoader.h>

#include <vorl/io/Path.h>
#include <vorl/io/RamStream.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/ReadingScope.h>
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
    m_vfs->AddAndWait( VfsAddListenerRequest{ this } );
}

AudioLoader::~AudioLoader()
{
    m_vfs->AddAndWait( VfsRemoveListenerRequest{ this } );
}

AudioLoader::KnownFile AudioLoader::Find( const UtfString& path )
{
    const std::lock_guard lock( m_filesMutex );
    return m_files[path];
}

template<class Addition>
bool AudioLoader::Learn( const UtfString& path, const KnownFile& before, Addition add )
{
    const std::lock_guard lock( m_filesMutex );
    KnownFile& known = m_files[path];
    if ( known.changes != before.changes )
        return false;
    add( known );
    return true;
}

void AudioLoader::Forget( VfsNames names )
{
    const std::lock_guard lock( m_filesMutex );
    for ( const UtfString& name : names )
        if ( const auto found = m_files.find( name ); found != m_files.end() )
        {
            KnownFile& known = found->second;
            if ( known.metadata )
                known.metadata->hasChanged = true;
            known = { .changes = known.changes + 1 };
        }
}

SharedPtr<const AudioFileMetadata> AudioLoader::GetMetadata( UtfStringView name )
{
    if ( const KnownFile known = Find( ToNativePath( name ) ); known.metadata && !known.isRefused )
        return known.metadata;
    const ProfilerScope zone( "OpenAudioFile" );
    const UniquePtr<AudioFile> file = OpenAudioFile( name, false );
    return file ? file->GetMetadata() : nullptr;
}

UniquePtr<AudioFile> AudioLoader::OpenAudioFile( UtfStringView name, bool preload )
{
    const UtfString path = ToNativePath( name );
    const KnownFile known = Find( path );
    if ( known.isRefused )
        return nullptr;
    UniquePtr<AudioFile> file;
    if ( known.metadata || m_vfs->GetDirectoryStructure()->Find( path ) )
    {
        SharedPtr<SeekableStream> stream;
        if ( preload )
            stream = GetRamStream( path );
        else
            stream = MakeShared<VfsStream>( m_vfs, path, known.metadata ? known.metadata->fileSize : 0 );
        if ( stream )
            file = CreateAudioFile( GetFileFormat( path ), std::move( stream ), known.metadata );
        else
            Assert( "memStream.GetSize() != 0" );
    }
    if ( !file || file->GetSize() <= 0 )
    {
        bool isNews = false;
        Learn( path, known, [&]( KnownFile& now ) { isNews = !std::exchange( now.isRefused, true ); } );
        if ( isNews )
            SoundLog( "Error: Unable to open: ", name );
        return nullptr;
    }
    if ( !known.metadata )
    {
        if ( file->GetMetadata()->isCutShort )
            SoundLog( "Warning: audio file is shorter than its header says: ", name );
        const auto share = [&]( KnownFile& now )
        {
            if ( now.metadata ) // another thread was faster
                file->ShareMetadata( now.metadata );
            else
                now.metadata = file->GetMetadata();
        };
        if ( !Learn( path, known, share ) )
            file->GetMetadata()->hasChanged = true;
    }
    return file;
}

SharedPtr<RamStream> AudioLoader::GetRamStream( UtfStringView name )
{
    const UtfString path = ToNativePath( name );
    const KnownFile known = Find( path );
    SharedPtr<const RamStream> bytes = known.bytes;
    if ( !bytes )
    {
        MemoryStream file;
        if ( m_vfs->RequestAndWait( path, &file ).error != VfsError::None || file.GetSize() == 0 )
            return nullptr;
        bytes = MakeShared<RamStream>( std::move( file ) );
        Learn( path, known, [&]( KnownFile& now ) { now.bytes = bytes; } );
    }
    return MakeShared<RamStream>( *bytes );
}

bool AudioLoader::Prepare( UtfStringView name )
{
    UtfString path = ToNativePath( name );
    {
        const std::lock_guard lock( m_filesMutex );
        KnownFile& known = m_files[path];
        if ( known.metadata || known.isRefused )
            return true;
        if ( std::exchange( known.isAwaited, true ) )
            return false;
    }
    PushJob( { .name = std::move( path ), .isAwaited = true } );
    return false;
}

bool AudioLoader::IsRefused( UtfStringView name )
{
    return Find( ToNativePath( name ) ).isRefused;
}

bool AudioLoader::NoteDamage( UtfStringView name, const AudioFile& file, bool isHeard )
{
    const std::lock_guard lock( m_filesMutex );
    KnownFile& known = m_files[ToNativePath( name )];
    if ( known.metadata != file.GetMetadata() ) // it has changed since
        return false;
    known.isRefused |= !isHeard;
    return !std::exchange( known.isDamaged, true );
}

void AudioLoader::PushJob( AudioLoaderJob job )
{
    if ( const ReadingScope* const scope = ReadingScope::GetInnermost() )
        job.asker = scope->GetText();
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
