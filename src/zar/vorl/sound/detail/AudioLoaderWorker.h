#pragma once

#include <condition_variable>
#include <mutex>
#include <thread>

#include <vorl/base/Deque.h>
#include <vorl/sound/detail/AudioLoaderJob.h>

namespace Vorl
{

class AudioLoader;

/// Carries out the loader's jobs, in their order, on the thread that brings them.
class AudioLoaderWorker
{
public:
    explicit AudioLoaderWorker( AudioLoader& loader )
        : m_loader( loader )
    {
    }

    virtual ~AudioLoaderWorker() = default;

    virtual void Load( AudioLoaderJob job );

    /// The jobs that have been carried out since the last call, the oldest first.
    Vector<AudioLoaderJob> TakeFinished();

private:
    void Precache( const AudioLoaderJob& job );
    bool Fill( const AudioLoaderJob& job );

    AudioLoader& m_loader;
    std::mutex m_finishedMutex;
    Vector<AudioLoaderJob> m_finished;
};

/// Loads on a thread of its own, which sleeps while there is nothing to do. Jobs that still wait at its end
/// are dropped.
class AudioLoaderWorkerThreaded final : public AudioLoaderWorker
{
public:
    explicit AudioLoaderWorkerThreaded( AudioLoader& loader );

    void Load( AudioLoaderJob job ) override;

private:
    void Run( std::stop_token stop );

    std::mutex m_mutex;
    std::condition_variable_any m_hasWork;
    Deque<AudioLoaderJob> m_streamJobs;   ///< and what else is awaited
    Deque<AudioLoaderJob> m_precacheJobs; ///< these wait while a stream does, which would run dry behind them
    std::jthread m_thread;
};

} // namespace Vorl
