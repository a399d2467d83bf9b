#pragma once

#include <future>

#include <vorl/concurrent/Executor.h>

namespace Vorl
{

/// Runs a function on the workers. The future holds what it threw, and waits for nothing when it goes:
///
///     std::future<void> lights = RunTaskAsync( PRIORITY_HIGH, [] { FindLights(); } );
///     ...
///     lights.get();
///
/// A worker must not wait for it, and a system runs on one: once all of them wait, nobody is left to do the work.
/// There, RunInParallel (`world/RunInParallel.h`) spreads work and lends a hand itself.
std::future<void> RunTaskAsync( int priority, Executor::Task function );

} // namespace Vorl
