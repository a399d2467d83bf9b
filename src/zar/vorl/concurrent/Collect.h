#pragma once

#include <vorl/base/Vector.h>
#include <vorl/concurrent/TaskScheduler.h>

/// Many futures joined into one that is ready once all of them are. No thread waits for that.
namespace Vorl::collect
{

using Futures = Vector<boost::future<void>>;

/// The joined futures are handed on, ready and with what they threw.
boost::future<Futures> CollectAll( Futures&& futures );

/// The joined futures are dropped; what they threw is reported.
boost::future<void> Collect( Futures&& futures );

} // namespace Vorl::collect
