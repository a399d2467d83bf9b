#pragma once

#include <concepts>
#include <iterator>

#include <vorl/concurrent/Collect.h>
#include <vorl/concurrent/TaskGroup.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/Report.h>

/// Loops whose passes run on the workers:
///
///     parallel_for( items.begin(), items.end(), []( Item& item ) { ... }, GetDefaultTaskExecutor() );
namespace Vorl
{

namespace Detail
{
/// Into how many tasks a loop is cut when nothing else is said: one for each hardware thread.
std::int64_t GetParallelTaskCount( std::int64_t passes );

/// Cuts [first, last) into tasks of the same length, the first ones longer by one where that does not come
/// out even. Each task has a copy of the function and calls it with one index or item after the other.
template<class Iterator, class Function>
void SubmitRanges( Iterator first, Iterator last, std::int64_t taskCount, const Function& function,
    Executor& executor, collect::Futures& futures )
{
    if ( last < first )
        Assert( "last >= it && _parallel_it_diff( it, last ) >= ( Int )n" );
    if ( last <= first )
        return;
    futures.reserve( futures.size() + std::size_t( taskCount ) );
    const std::int64_t length = ( last - first ) / taskCount;
    std::int64_t longer = ( last - first ) % taskCount;
    while ( first != last )
    {
        const Iterator end = first + ( length + ( longer-- > 0 ) );
        futures.push_back( SubmitTask( executor,
            [function = Function( function ), first, end]() mutable
            {
                const ProfilerScope zone( "async_parallel_for_impl" );
                for ( ; first != end; ++first )
                    if constexpr ( std::integral<Iterator> )
                        function( first );
                    else
                        function( *first );
            } ) );
        first = end;
    }
}
} // namespace Detail

/// Starts tasks of at most `grain` indices each, and appends their futures.
template<class Function>
void async_parallel_for_impl( collect::Futures& futures, std::int64_t first, std::int64_t last,
    const Function& function, std::uint64_t grain, Executor& executor )
{
    const std::uint64_t count = last - first;
    grain = std::max<std::uint64_t>( grain, 1 );
    Detail::SubmitRanges(
        first, last, std::int64_t( count / grain + ( count % grain != 0 ) ), function, executor, futures );
}

/// Starts one task for each hardware thread, and appends their futures.
template<class Iterator, class Function>
void async_parallel_for_impl(
    Iterator first, Iterator last, const Function& function, Executor& executor, collect::Futures& futures )
{
    Detail::SubmitRanges(
        first, last, Detail::GetParallelTaskCount( last - first ), function, executor, futures );
}

/// Calls the function with every item of the range, on several threads at once, and returns when that is
/// done. What it threw is reported then.
template<class Iterator, class Function>
void parallel_for( Iterator first, Iterator last, const Function& function, Executor& executor )
{
    collect::Futures futures;
    if ( IsTaskThread() )
    {
        TaskGroup group( executor );
        async_parallel_for_impl( first, last, function, group, futures );
        while ( group.try_executing_one() )
            ;
    }
    else
        async_parallel_for_impl( first, last, function, executor, futures );
    for ( boost::future<void>& future : futures )
        future.wait();
    for ( boost::future<void>& future : futures )
        WaitAndReport( std::move( future ) );
}

} // namespace Vorl
