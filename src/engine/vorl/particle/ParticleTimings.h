#pragma once

#include <atomic>
#include <chrono>

#include <vorl/base/IdString.h>

namespace Vorl
{

/// What all effects of one name have cost since the start of the process.
struct ParticleTimingEntry
{
    struct Sum
    {
        std::atomic<std::int64_t> nanoseconds = 0;
        std::atomic<std::int64_t> count = 0;
    };

    /// Adds the time of its life to a sum.
    struct Measurement
    {
        ~Measurement();

        Sum& sum;
        const std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
    };

    Sum updates;
    Sum captures;
};

/// The entry of a particle, made if need be; it stays where it is. From any thread.
ParticleTimingEntry& GetParticleTimings( IdString name );

} // namespace Vorl
