#pragma once

#include <thread>

#include <platform/video/VideoClip.h>

namespace Theora
{

/// Plays Ogg Theora videos: its threads decode the frames of the active clips ahead. A derived class says where files
/// come from.
///
///     const auto clip = manager.createVideoClip( "intro.ogv", 0, false, false );
///     clip->load();
///     manager.activate( clip );
///     clip->play();
///     manager.update( seconds ); // in each frame, then clip->getNextFrame()
class VideoClipManager
{
public:
    /// With at least one thread.
    explicit VideoClipManager( int threadCount );
    virtual ~VideoClipManager();

    /// The one that was made last; null when that is gone.
    static VideoClipManager* getSingletonPtr();

    /// Paused, and not loaded; that has to be done while the manager lives. With `preload` its file is read at once.
    std::shared_ptr<VideoClip> createVideoClip(
        const std::string& name, int precachedFrames, bool powerOfTwoStride, bool preload );

    /// Has a clip decoded, and its time moved.
    void activate( std::shared_ptr<VideoClip> clip );

    /// Ends that, and returns when no thread is at the clip.
    void destroyVideoClip( const std::shared_ptr<VideoClip>& clip );

    /// Puts them in place of what the list has.
    void getActiveClips( std::vector<std::shared_ptr<VideoClip>>& clips ) const;

    /// Moves the time of the active clips that play.
    void update( float seconds );

    /// Returns when all active clips have as many frames as they want, or as they have.
    void waitUntilIdle() const;

    /// Stops and joins the threads. A second time it does nothing.
    void stopWorkers();

    std::atomic<bool> isLogging = true;

protected:
    /// Throws when there is no such file.
    virtual std::unique_ptr<VideoDataSource> openDataSource( const std::string& name, bool preload ) = 0;

private:
    void work();

    /// The active clip that needs a frame most and that no thread is at; needs the lock.
    std::shared_ptr<VideoClip> findWork() const;

    const std::shared_ptr<VideoClip::Signal> m_signal = std::make_shared<VideoClip::Signal>();
    std::vector<std::shared_ptr<VideoClip>> m_activeClips;
    bool m_isStopped = false;
    std::vector<std::thread> m_workers;
};

} // namespace Theora
