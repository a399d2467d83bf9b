#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>

#include <boost/circular_buffer.hpp>

#include <vorl/vfs/VfsRequest.h>

namespace Vorl
{

/// The requests that wait for the file system's thread, in their order. There is room for 128.
class VfsRequestQueue
{
public:
    VfsRequestQueue();

    /// What a caller does when there is no room.
    enum class Full
    {
        Refuse,
        Wait,
        Exceed ///< for the thread that takes the requests out, which cannot wait for itself
    };

    /// False when the queue is full or closed; the request is then still the caller's.
    bool Push( VfsRequest& request, Full full );

    /// The first request, or the first read; false when there is none.
    bool Take( VfsRequest& request, bool readsOnly );

    /// Returns when there may be something to take, or the time is over.
    void WaitForRequest( std::chrono::milliseconds time, bool readsOnly );

    /// Refuses requests from now on, also those that wait for room.
    void Close();

    bool IsClosed() const { return m_isClosed; }

    /// Whether an archive waits to be mounted, so that reads had better keep their order.
    bool HasMounts() const { return m_mountCount != 0; }

    /// A mount counts until it is done.
    void MountDone() { --m_mountCount; }

private:
    using Requests = boost::circular_buffer<VfsRequest, StlAllocatorProxy<VfsRequest>>;

    Requests::iterator FindFirst( bool readsOnly );

    std::mutex m_mutex;
    std::condition_variable m_filled;
    std::condition_variable m_emptied;
    Requests m_requests;
    std::atomic<int> m_mountCount = 0;
    std::atomic<bool> m_isClosed = false;
};

} // namespace Vorl
