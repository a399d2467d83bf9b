#include <vorl/sound/detail/AudioLoaderWorker.h>

#include <vorl/perf/ProfilerScope.h>
#include <vorl/platform/Thread.h>
#include <vorl/report/ReadingScope.h>
#include <vorl/sound/detail/AudioLoader.h>
#include <vorl/sound/detail/SoundLog.h>

namespace Vorl
{

void AudioLoaderWorker::Load( AudioLoaderJob job )
{
    if ( !job.buffer )
        return Precache( job );
    if ( job.source.expired() )
        return;
    job.failed = !Fill( job );
    const std::lock_guard lock( m_finishedMutex );
    m_finished.push_back( std::move( job ) );
}

Vector<AudioLoaderJob> AudioLoaderWorker::TakeFinished()
{
    const std::lock_guard lock( m_finishedMutex );
    return std::exchange( m_finished, {} );
}

void AudioLoaderWorker::Precache( const AudioLoaderJob& job )
{
    if ( m_loader.IsRefused( job.name ) )
        return;
    const ReadingScope scope( job.asker );
    SoundLog( "Audio precache: ", job.name );
    if ( !m_loader.OpenAudioFile( job.name, job.preload ) )
        SoundLog( "Warning: file read error" );
    else if ( job.onOpened )
        job.onOpened();
}

bool AudioLoaderWorker::Fill( const AudioLoaderJob& job )
{
    UniquePtr<AudioFile>& file = *job.file;
    if ( !file )
        file = m_loader.OpenAudioFile( job.name, job.preload );
    if ( !file )
        return false;

    std::uint8_t* data = job.buffer->GetData();
    const AudioLoaderJob::Piece* last = nullptr;
    for ( const AudioLoaderJob::Piece& piece : job.pieces )
    {
        // A short loop comes many times in one buffer, and is decoded once.
        if ( !job.mixes && last && last->from == piece.from && last->size == piece.size )
            std::copy_n( data + last->at, piece.size, data + piece.at );
        else if ( file->Seek( piece.from, SeekOrigin::Start ) < 0 ||
                  piece.size != ( job.mixes ? job.buffer->Add( piece.at, *file, piece.size )
                                            : file->Read( data + piece.at, piece.size ) ) )
        {
            // What reaches beyond the sound was planned for the file as it had been.
            const bool isInside = piece.from + piece.size <= file->GetSize();
            const bool isHeard = job.pieces.front().from > 0; // what came before
            if ( isInside && m_loader.NoteDamage( job.name, *file, isHeard ) )
            {
                SoundLog( "AudioLoaderWorker::Load underflow" );
                SoundLog( "Warning: file read error: ", job.name );
            }
            return false;
        }
        last = &piece;
    }
    return true;
}

AudioLoaderWorkerThreaded::AudioLoaderWorkerThreaded( AudioLoader& loader )
    : AudioLoaderWorker( loader )
    , m_thread( [this]( std::stop_token stop ) { Run( stop ); } )
{
}

void AudioLoaderWorkerThreaded::Load( AudioLoaderJob job )
{
    const ProfilerScope zone( "AudioWorkerQueueLock" );
    {
        const std::lock_guard lock( m_mutex );
        ( job.buffer || job.isAwaited ? m_streamJobs : m_precacheJobs ).push_back( std::move( job ) );
    }
    m_hasWork.notify_one();
}

void AudioLoaderWorkerThreaded::Run( std::stop_token stop )
{
    SetCurrentThreadName( "AudioLoaderWorkerThreaded" );
    SetThreadPriorityLevel( pthread_self(), ThreadPriority::Lowest );
    while ( true )
    {
        std::unique_lock lock( m_mutex );
        m_hasWork.wait( lock, stop, [this] { return !m_streamJobs.empty() || !m_precacheJobs.empty(); } );
        if ( stop.stop_requested() )
            return;
        Deque<AudioLoaderJob>& jobs = m_streamJobs.empty() ? m_precacheJobs : m_streamJobs;
        AudioLoaderJob job = std::move( jobs.front() );
        jobs.pop_front();
        lock.unlock();

        const ProfilerFrameScope frame( "AudioLoaderWorker" );
        AudioLoaderWorker::Load( std::move( job ) );
    }
}

} // namespace Vorl
