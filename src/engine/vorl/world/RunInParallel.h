#pragma once

#include <cstddef>
#include <functional>
#include <limits>

namespace Vorl
{

/// Calls the function with each number below `count`, on at most so many workers, and returns when that is done. The
/// workers have the calling thread's rights to components, and each takes the next number when it is free. What the
/// function throws is reported. It may be called from a worker, also from inside itself.
void RunInParallel( std::size_t count, const std::function<void( std::size_t )>& function,
    int maxWorkers = std::numeric_limits<int>::max() );

/// Over how many threads it spreads work that can be cut into so many parts.
int GetParallelThreadCount( std::size_t parts );

} // namespace Vorl
