#pragma once

#include <vorl/concurrent/Collect.h>

namespace Vorl
{

/// What a system can ask for while it is executed.
class SystemExecutor
{
public:
    /// The system counts as running until the future is ready: it keeps its components, and those after it
    /// start then. No thread waits.
    void WaitFor( boost::future<void> future ) { m_futures.push_back( std::move( future ) ); }

    collect::Futures TakeFutures() { return std::exchange( m_futures, {} ); }

private:
    collect::Futures m_futures;
};

} // namespace Vorl
