#include <vorl/world/RunInParallel.h>

#include <vorl/concurrent/ParallelFor.h>
#include <vorl/entity/ComponentAccessChecker.h>

namespace Vorl
{

void RunInParallel( std::size_t count, const std::function<void( std::size_t )>& function, int maxWorkers )
{
    const auto rights = ComponentAccessChecker::GetThreadRights();
    std::atomic<std::size_t> next = 0;
    const auto work = [&]( int /*task*/ )
    {
        const auto own = ComponentAccessChecker::GetThreadRights();
        ComponentAccessChecker::SetThreadRights( rights );
        for ( std::size_t index = next++; index < count; index = next++ )
            GetInlineExecutor().submit( [&] { function( index ); } ); // which reports what it throws
        ComponentAccessChecker::SetThreadRights( own );
    };
    const int taskCount =
        std::min( int( Detail::GetParallelTaskCount( std::int64_t( count ) ) ), maxWorkers );
    if ( taskCount > 1 )
        parallel_for( 0, taskCount, work, GetDefaultTaskExecutor() );
    else
        work( 0 );
}

} // namespace Vorl
