#pragma once

#include <utility>

#include <boost/thread/future.hpp>

#include <vorl/concurrent/Executor.h>
#include <vorl/memory/SharedPtr.h>

/// Work that runs on other threads, and the futures through which it is waited for and continued:
///
///     boost::future<void> done = RunTaskAsync( PRIORITY_HIGH, [] { FindLights(); } );
///     done.then( GetDefaultTaskExecutor(), []( boost::future<void> lights ) { lights.get(); ... } );
namespace Vorl
{

/// Waits for a task and reports what it threw, where nobody else would see that.
void WaitAndReport( boost::future<void>&& future );

/// Runs a function as one task of the executor. The future holds what it threw.
template<class Function>
boost::future<void> SubmitTask( Executor& executor, Function&& function )
{
    return boost::async( executor, std::forward<Function>( function ) );
}

template<class Function>
boost::future<void> RunTaskAsync( int priority, Function&& function )
{
    return SubmitTask( GetTaskExecutor( priority ), std::forward<Function>( function ) );
}

} // namespace Vorl
