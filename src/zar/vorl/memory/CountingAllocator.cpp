#include <vorl/memory/CountingAllocator.h>

#include <vorl/report/Report.h>

namespace Vorl
{

void CheckCounters( std::int64_t bytesAllocated, std::int32_t allocCount )
{
    VORL_ASSERT( bytesAllocated >= 0 );
    VORL_ASSERT( allocCount >= 0 );
}

} // namespace Vorl
