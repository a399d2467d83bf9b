#include <platform/gdk/Runtime.h>

#include <algorithm>

#include <platform/gdk/Host.h>

namespace Gdk
{

struct XTaskQueue
{
};

namespace
{

bool RunOldest( XTaskQueueHandle queue, bool cancelled )
{
    auto& tasks = GetHost().tasks;
    const auto found = std::ranges::find( tasks, queue, &Host::Task::queue );
    if ( found == tasks.end() )
        return false;
    const Host::Task task = std::move( *found );
    tasks.erase( found );
    task.run( cancelled );
    return true;
}

} // namespace

Host& GetHost()
{
    static Host s_host;
    return s_host;
}

void Host::Start( XAsyncBlock* block, std::function<HRESULT()> work )
{
    const auto complete = [block, work = std::move( work )]( bool cancelled )
    {
        block->result = cancelled ? E_ABORT : work();
        if ( block->callback )
            block->callback( block );
    };
    if ( block->queue )
        tasks.push_back( { block->queue, complete } );
    else
        complete( false );
}

HRESULT XGameRuntimeInitialize()
{
    return GetHost().runtimeResult;
}

HRESULT XGameGetXboxTitleId( std::uint32_t* titleId )
{
    if ( !GetHost().titleId )
        return E_FAIL;
    *titleId = *GetHost().titleId;
    return 0;
}

HRESULT XTaskQueueCreate( XTaskQueueDispatchMode, XTaskQueueDispatchMode, XTaskQueueHandle* queue )
{
    if ( GetHost().queueResult >= 0 )
        *queue = GetHost().Open( XTaskQueue{} );
    return GetHost().queueResult;
}

bool XTaskQueueDispatch( XTaskQueueHandle queue, XTaskQueuePort, std::uint32_t )
{
    return !GetHost().holdTasks && RunOldest( queue, false );
}

void XTaskQueueCloseHandle( XTaskQueueHandle queue )
{
    Host& host = GetHost();
    const auto isOnQueue = [&]( const auto& entry ) { return entry.second.queue == queue; };
    std::erase_if( host.userListeners, isOnQueue );
    std::erase_if( host.deviceListeners, isOnQueue );
    while ( RunOldest( queue, true ) )
        continue;
    host.Close( queue );
}

} // namespace Gdk
