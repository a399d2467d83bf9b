#pragma once

#include <condition_variable>
#include <mutex>
#include <thread>

#include <vorl/base/UnorderedMap.h>
#include <vorl/resource/FileBuffers.h>
#include <vorl/resource/ResourceLoadQueue.h>

namespace Vorl
{

class ResourceManager;
class ResourcePlugin;
class Vfs;

/// Loads resources on threads of its own: each once, however often it is asked for, and after its dependencies.
/// The settings `resource_manager_thread_count` and `resource_manager_worker_buffer_count` say how many threads
/// are at work, and how many buffers for files they keep. They start when there is something to do.
///
/// A thread whose plug-in waits for another resource loads that itself if nobody else is at it. For one that has to
/// sleep a spare thread steps in, which takes only what somebody waits for; there are never more than cSpareThreads.
class ResourceLoadWorker
{
public:
    static constexpr unsigned cSpareThreads = 2;

    ResourceLoadWorker( ResourceManager& manager, Vfs* vfs );
    ~ResourceLoadWorker();

    ResourceLoadWorker( const ResourceLoadWorker& ) = delete;
    ResourceLoadWorker& operator=( const ResourceLoadWorker& ) = delete;

    /// Has a resource loaded that has no file, or one that has. After Stop this is reported and fails.
    void Prepare( const SharedPtr<Resource>& resource, ResourcePlugin* plugin );
    void PrepareFile( const SharedPtr<Resource>& resource, ResourcePlugin* plugin, UtfStringView path );

    /// The file of a known resource has changed: if it is loaded, another one is made from the file and takes
    /// its place. When that fails, it stays. If it could not be loaded, that is tried again.
    void Reload( StringHash name, ResourcePlugin* plugin );

    /// Returns when a resource is not being loaded any more. The file system's thread goes on serving reads
    /// meanwhile. Plug-ins may wait too; when resources would wait for each other, one of them is reported and
    /// does not get what it wants.
    void Wait( const SharedPtr<Resource>& resource );

    /// For a plug-in that prepares: returns when a loaded resource is not being made anew any more.
    void WaitForSuccessor( const Resource& resource );

    /// Something has come that may mend others: a file, or a resource that needs none.
    static void NoteArrival() { ++s_arrivalCount; }

    /// Whether the data of a resource has been refused, and nothing has come since. Those that need it do not have it
    /// read again, so that its fault is told once.
    bool IsBroken( const Resource& resource ) const;

    bool IsBusy() const;

    /// Refuses new requests, finishes those that there are and ends the threads. A second time it does nothing.
    void Stop();

private:
    using Job = ResourceLoadJob;

    void ThreadMain();

    /// Does nothing when the resource is being loaded or has been.
    void Add( UniquePtr<Job> job );
    void Run( Job& job );
    bool RequestDependencies( Job& job );
    bool Prepare( Job& job );
    void Finish( Job& job );

    /// Tells the listeners of the jobs that this thread has ended.
    void Announce();
    void WaitAsWorker( const Resource& resource, bool evenIfLoaded = false );

    // These need the lock.
    void RunGuest( Job& guest, std::unique_lock<std::mutex>& lock );
    Job* TakeJob();
    void WakeThreads();
    void WakeFreeThread();
    bool BreakCircle();

    static inline std::atomic<std::uint32_t> s_arrivalCount = 0;

    ResourceManager& m_manager;
    Vfs* m_vfs;
    const unsigned m_threadCount;

    mutable std::mutex m_mutex;         ///< guards what follows but for the buffers
    std::condition_variable m_wake;     ///< a job is ready, or the last one is done
    std::condition_variable m_progress; ///< something has changed for the threads whose plug-ins wait
    ResourceLoadQueue m_queue;
    UnorderedMap<const Resource*, std::uint32_t> m_broken; ///< with the count of arrivals when that was found
    Vector<std::thread> m_threads;
    unsigned m_activeThreads = 0;  ///< those that have a job and do not wait for another one
    unsigned m_waitingThreads = 0; ///< those that do
    unsigned m_idleThreads = 0;    ///< those that have none, or are about to start
    bool m_workerRunning = true;

    FileBuffers m_buffers;
};

} // namespace Vorl
