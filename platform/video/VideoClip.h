#pragma once

#include <atomic>
#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include <platform/video/VideoDataSource.h>

namespace Theora
{

class TheoraReader;

/// A decoded picture: rows of texels, each Y, U, V and a spare byte.
struct VideoFrame
{
    std::vector<std::uint8_t> texels;
    int width = 0; ///< as all of these, another one when the file has been replaced between two runs
    int height = 0;
    int stride = 0;
    double time = 0;      ///< from when it is due, in the seconds that its clip has played
    double loopStart = 0; ///< when the run through the file began that it belongs to
};

/// A video that is being played. It begins paused, and its time moves only with VideoClipManager::update.
///
///     clip->setAutoRestart( true );
///     clip->play();
///
/// Any thread may control it and ask it; one at a time loads it and takes its frames. Each repeat opens the file anew.
/// If that is broken, also from the start, the last frame stays, and the file is tried again each second.
class VideoClip
{
public:
    static constexpr int cDefaultPrecachedFrames = 8;
    static constexpr int cMostPrecachedFrames = 256;

    /// What a manager shares with its clips, which may outlive it.
    struct Signal
    {
        std::mutex mutex; ///< guards all that decoding threads and others both see
        std::condition_variable changed;
    };

    using Opener = std::function<std::unique_ptr<VideoDataSource>()>;

    VideoClip( std::string name, Opener open, bool powerOfTwoStride, std::shared_ptr<Signal> signal );
    ~VideoClip();

    /// Opens the file and reads its headers. What cannot be played throws, and is done unless it repeats.
    void load();

    bool isLoaded() const { return m_isLoaded; }

    const std::string& getName() const { return m_name; }

    /// For its owner.
    std::string getTag() const;
    void setTag( std::string tag );

    // These are 0 until it is loaded.
    int getWidth() const { return m_isLoaded ? m_width.load() : 0; }

    int getHeight() const { return m_isLoaded ? m_height.load() : 0; }

    int getStride() const { return m_isLoaded ? m_stride.load() : 0; }

    double getDuration() const { return m_isLoaded ? m_duration.load() : 0; }

    void play();
    void pause();
    bool isPaused() const;

    /// Whether it begins again at its end.
    void setAutoRestart( bool restarts );
    bool getAutoRestart() const;

    /// How many frames are decoded ahead; 0 gives the default.
    void setNumPrecachedFrames( int count );
    int getNumPrecachedFrames() const;

    /// Of clips that lack as many frames, the one with the higher priority is served first. It begins at 1.
    void setPriority( float priority );
    float getPriority() const;

    /// Its time has passed the end, or what could be decoded of it has been shown.
    bool isDone() const;

    /// The newest frame that is due, or null; older ones are dropped. It stays until this or popFrame is called.
    const VideoFrame* getNextFrame();
    void popFrame();

    /// Why decoding has ended early, once, when the frames before that have been shown. One that repeats goes on.
    std::optional<std::string> takeError();

private:
    friend class VideoClipManager;

    template<class Change>
    void change( Change apply );

    /// Opens the file and notes what its headers say.
    void openFile();

    // These need the lock.
    bool needsDecoding() const;
    float getUrgency() const;
    void dropFront();
    void dropLaterLoops();

    /// Decodes one frame, and lets go of the lock for that.
    void decode( std::unique_lock<std::mutex>& lock );

    const std::string m_name;
    const Opener m_open;
    const bool m_hasPowerOfTwoStride;
    const std::shared_ptr<Signal> m_signal;

    std::unique_ptr<TheoraReader> m_reader; ///< of the thread that loads or decodes
    std::atomic<int> m_width = 0;
    std::atomic<int> m_height = 0;
    std::atomic<int> m_stride = 0;
    std::atomic<double> m_fps = 1;
    std::atomic<double> m_duration = 0;
    std::atomic<bool> m_isLoaded = false;

    // Under the lock.
    std::string m_tag;
    bool m_isPaused = true;
    bool m_restarts = false;
    int m_precachedFrames = cDefaultPrecachedFrames;
    float m_priority = 1;
    double m_time = 0;
    std::deque<VideoFrame> m_frames;
    std::vector<std::vector<std::uint8_t>> m_spareTexels;
    double m_loopStart = 0;          ///< of the run that is being decoded
    std::int64_t m_loopFrames = 0;   ///< how many of it have been
    std::optional<double> m_endTime; ///< once there is no more to decode of it
    bool m_hasFailed = false;
    std::optional<std::string> m_error;
    bool m_isErrorTold = false;      ///< since the last run that was whole
    std::optional<double> m_nextTry; ///< when a file that was broken is opened again
    bool m_isDecoding = false;
};

} // namespace Theora
