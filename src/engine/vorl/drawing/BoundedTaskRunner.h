#pragma once

#include <functional>
#include <mutex>

#include <vorl/base/Vector.h>
#include <vorl/concurrent/TaskScheduler.h>

namespace Vorl
{

/// Runs jobs on an executor, but never more than so many at once. Of those that wait, the latest starts first.
///
///     futures.push_back( runner.Submit( [&] { Record( *pool.AcquireRenderContext() ); } ) );
///     collect::Collect( std::move( futures ) ).wait();
///
/// It may go as soon as the futures of all its jobs are ready.
class BoundedTaskRunner
{
public:
    /// With one slot at least.
    BoundedTaskRunner( Executor& executor, int slotCount );

    /// From any thread. The future holds what the job threw.
    boost::future<void> Submit( std::function<void()> job );

private:
    struct Job;

    void Start( SharedPtr<Job> job );
    /// Gives the slot of a finished job to one that waits.
    void PassSlotOn();

    Executor& m_executor;
    std::mutex m_mutex; ///< guards the next two
    int m_freeSlots;
    Vector<SharedPtr<Job>> m_waiting;
};

} // namespace Vorl
