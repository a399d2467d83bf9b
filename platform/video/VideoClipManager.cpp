#include <platform/video/VideoClipManager.h>

#include <algorithm>

#include <pthread.h>

namespace Theora
{

namespace
{

constinit std::atomic<VideoClipManager*> g_manager = nullptr;

} // namespace

VideoClipManager::VideoClipManager( int threadCount )
{
    for ( int i = 0; i < std::max( threadCount, 1 ); ++i )
        m_workers.emplace_back( &VideoClipManager::work, this );
    g_manager = this;
}

VideoClipManager::~VideoClipManager()
{
    stopWorkers();
    VideoClipManager* self = this;
    g_manager.compare_exchange_strong( self, nullptr );
}

VideoClipManager* VideoClipManager::getSingletonPtr()
{
    return g_manager;
}

std::shared_ptr<VideoClip> VideoClipManager::createVideoClip(
    const std::string& name, int precachedFrames, bool powerOfTwoStride, bool preload )
{
    const auto open = [this, name, preload] { return openDataSource( name, preload ); };
    const auto clip = std::make_shared<VideoClip>( name, open, powerOfTwoStride, m_signal );
    clip->setNumPrecachedFrames( precachedFrames );
    return clip;
}

void VideoClipManager::activate( std::shared_ptr<VideoClip> clip )
{
    const std::lock_guard lock( m_signal->mutex );
    m_activeClips.push_back( std::move( clip ) );
    m_signal->changed.notify_all();
}

void VideoClipManager::destroyVideoClip( const std::shared_ptr<VideoClip>& clip )
{
    std::unique_lock lock( m_signal->mutex );
    std::erase( m_activeClips, clip );
    m_signal->changed.notify_all();
    m_signal->changed.wait( lock, [&] { return !clip->m_isDecoding; } );
}

void VideoClipManager::getActiveClips( std::vector<std::shared_ptr<VideoClip>>& clips ) const
{
    clips.clear();
    const std::lock_guard lock( m_signal->mutex );
    clips = m_activeClips;
}

void VideoClipManager::update( float seconds )
{
    const std::lock_guard lock( m_signal->mutex );
    bool isToBeTriedAgain = false;
    for ( const std::shared_ptr<VideoClip>& clip : m_activeClips )
        if ( !clip->m_isPaused && clip->m_isLoaded && seconds > 0 )
        {
            clip->m_time += seconds;
            isToBeTriedAgain |= clip->m_nextTry && clip->needsDecoding();
        }
    if ( isToBeTriedAgain )
        m_signal->changed.notify_all();
}

void VideoClipManager::waitUntilIdle() const
{
    const auto isBusy = []( const auto& clip ) { return clip->m_isDecoding || clip->needsDecoding(); };
    std::unique_lock lock( m_signal->mutex );
    m_signal->changed.wait(
        lock, [&] { return m_isStopped || std::ranges::none_of( m_activeClips, isBusy ); } );
}

void VideoClipManager::stopWorkers()
{
    {
        const std::lock_guard lock( m_signal->mutex );
        m_isStopped = true;
        m_signal->changed.notify_all();
    }
    for ( std::thread& worker : m_workers )
        worker.join();
    m_workers.clear();
}

std::shared_ptr<VideoClip> VideoClipManager::findWork() const
{
    std::shared_ptr<VideoClip> best;
    for ( const std::shared_ptr<VideoClip>& clip : m_activeClips )
        if ( !clip->m_isDecoding && clip->needsDecoding() &&
             ( !best || clip->getUrgency() > best->getUrgency() ) )
            best = clip;
    return best;
}

void VideoClipManager::work()
{
    pthread_setname_np( pthread_self(), "VideoWorker" );
    std::unique_lock lock( m_signal->mutex );
    while ( !m_isStopped )
        if ( const std::shared_ptr<VideoClip> clip = findWork() )
            clip->decode( lock );
        else
            m_signal->changed.wait( lock );
}

} // namespace Theora
