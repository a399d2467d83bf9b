#pragma once

#include <atomic>
#include <chrono>

#include <vorl/base/IdString.h>

namespace Vorl
{

/// What all effects of one name have cost since the start of the process.
struct ParticleTimingEntry
{
    class Sum
    {
    public:
        void Add( std::chrono::nanoseconds time );

        std::chrono::nanoseconds GetTime() const;
        std::int64_t GetCount() const;

    private:
        /// Threads add a cache line apart, so that they do not wait for each other.
        struct Part
        {
            std::atomic<std::int64_t> nanoseconds = 0;
            std::atomic<std::int64_t> count = 0;
            char distance[48];
        };

        Part m_parts[16];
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
