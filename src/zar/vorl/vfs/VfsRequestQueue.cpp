#include <vorl/vfs/VfsRequestQueue.h>

#include <algorithm>

#include <vorl/perf/ProfilerScope.h>

namespace Vorl
{

namespace
{
constexpr std::size_t cMaxRequests = 128;

bool IsRead( const VfsRequest& request )
{
    return std::visit( []<class Request>( const Request& ) { return cIsVfsRead<Request>; }, request );
}
} // namespace

VfsRequestQueue::VfsRequestQueue()
    : m_requests( cMaxRequests )
{
}

bool VfsRequestQueue::Push( VfsRequest& request, Full full )
{
    std::unique_lock lock( m_mutex );
    if ( full == Full::Wait && m_requests.size() >= cMaxRequests && !m_isClosed )
    {
        const ProfilerScope zone( "wait_for_requestQueue" );
        m_emptied.wait( lock, [this] { return m_requests.size() < cMaxRequests || m_isClosed; } );
    }
    if ( m_isClosed || ( full == Full::Refuse && m_requests.size() >= cMaxRequests ) )
        return false;
    if ( m_requests.full() )
        m_requests.set_capacity( 2 * m_requests.size() );
    m_mountCount += std::holds_alternative<VfsMountRequest>( request );
    m_requests.push_back( std::move( request ) );
    lock.unlock();
    m_filled.notify_one();
    return true;
}

VfsRequestQueue::Requests::iterator VfsRequestQueue::FindFirst( bool readsOnly )
{
    return readsOnly ? std::find_if( m_requests.begin(), m_requests.end(), &IsRead ) : m_requests.begin();
}

bool VfsRequestQueue::Take( VfsRequest& request, bool readsOnly )
{
    {
        const std::lock_guard lock( m_mutex );
        const auto first = FindFirst( readsOnly );
        if ( first == m_requests.end() )
            return false;
        request = std::move( *first );
        m_requests.rerase( first );
    }
    m_emptied.notify_one();
    return true;
}

void VfsRequestQueue::WaitForRequest( std::chrono::milliseconds time, bool readsOnly )
{
    std::unique_lock lock( m_mutex );
    m_filled.wait_for( lock, time,
        [&] { return FindFirst( readsOnly ) != m_requests.end() || ( m_isClosed && !readsOnly ); } );
}

void VfsRequestQueue::Close()
{
    const std::lock_guard lock( m_mutex );
    m_isClosed = true;
    m_filled.notify_all();
    m_emptied.notify_all();
}

} // namespace Vorl
