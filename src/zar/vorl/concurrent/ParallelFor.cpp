#include <vorl/concurrent/ParallelFor.h>

#include <algorithm>

#include <vorl/platform/Thread.h>

std::int64_t Vorl::Detail::GetParallelTaskCount( std::int64_t passes )
{
    return std::min<std::int64_t>( passes, GetHardwareThreadCount() );
}
