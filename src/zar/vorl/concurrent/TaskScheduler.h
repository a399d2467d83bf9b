#pragma once

#include <future>

#include <vorl/concurrent/Executor.h>

namespace Vorl
{

/// Runs a function on the workers. The future holds what it threw, and waits for nothing when it goes:
///
///     RunTaskAsync( PRIORITY_HIGH, [] { FindLights(); } ).get();
std::future<void> RunTaskAsync( int priority, Executor::Task function );

} // namespace Vorl
