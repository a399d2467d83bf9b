#include <vorl/particle/ParticleTimings.h>

#include <vorl/base/Map.h>
#include <vorl/base/SingletonFactory.h>

namespace Vorl
{

void ParticleTimingEntry::Sum::Add( std::chrono::nanoseconds time )
{
    static constinit std::atomic<std::size_t> s_threadCount = 0;
    thread_local const std::size_t t_thread = s_threadCount++;
    Part& part = m_parts[t_thread % std::size( m_parts )];
    part.nanoseconds.fetch_add( time.count(), std::memory_order_relaxed );
    part.count.fetch_add( 1, std::memory_order_relaxed );
}

std::chrono::nanoseconds ParticleTimingEntry::Sum::GetTime() const
{
    std::chrono::nanoseconds time{};
    for ( const Part& part : m_parts )
        time += std::chrono::nanoseconds( part.nanoseconds );
    return time;
}

std::int64_t ParticleTimingEntry::Sum::GetCount() const
{
    std::int64_t count = 0;
    for ( const Part& part : m_parts )
        count += part.count;
    return count;
}

ParticleTimingEntry::Measurement::~Measurement()
{
    sum.Add( std::chrono::steady_clock::now() - start );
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
