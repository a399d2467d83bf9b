#include <vorl/particle/ParticleTimings.h>

#include <vorl/base/Map.h>
#include <vorl/base/SingletonFactory.h>

namespace Vorl
{

ParticleTimingEntry::Measurement::~Measurement()
{
    sum.nanoseconds.fetch_add( ( std::chrono::steady_clock::now() - start ) / std::chrono::nanoseconds( 1 ),
        std::memory_order_relaxed );
    sum.count.fetch_add( 1, std::memory_order_relaxed );
}

ParticleTimingEntry& GetParticleTimings( IdString name )
{
    struct ParticleTimings
    {
        std::mutex mutex;
        Map<StringHash, ParticleTimingEntry> entries;
    };

    ParticleTimings& timings = *GetSingleton<ParticleTimings>();
    const std::lock_guard lock( timings.mutex );
    return timings.entries[name.GetStringHash()];
}

} // namespace Vorl
