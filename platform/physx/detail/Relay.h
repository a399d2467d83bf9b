#pragma once

#include "../PxScene.h"
#include "../PxVisitor.h"

#include <atomic>
#include <thread>

namespace physx::detail
{

/// Work in steps, each shared out in chunks, of which none begins before the last step has ended. Threads join when
/// they come; one alone does it too. What a chunk does may not depend on who takes it.
class Relay
{
public:
    /// `work` is called with the number of a step and the range of its items.
    using Work = PxVisitor<std::size_t, std::size_t, std::size_t>;

    Relay( std::vector<std::size_t> sizes, std::size_t chunk, Work work )
        : m_sizes( std::move( sizes ) )
        , m_chunk( chunk )
        , m_work( work )
        , m_steps( m_sizes.size() )
    {
    }

    void Run( const PxParallelRunner& runner )
    {
        constexpr std::size_t cMostThreads = 16;
        runner( cMostThreads, [this]( std::size_t ) { Join(); } );
    }

private:
    struct alignas( 64 ) Step
    {
        std::atomic<std::size_t> next = 0, done = 0;
    };

    void Join()
    {
        for ( std::size_t step = 0; step < m_steps.size(); ++step )
        {
            auto& [next, done] = m_steps[step];
            const std::size_t size = m_sizes[step];
            for ( std::size_t first = next; first < size && ( first = next.fetch_add( m_chunk ) ) < size; )
            {
                const std::size_t end = std::min( first + m_chunk, size );
                m_work( step, first, end );
                done += end - first;
            }
            // The others are about to end: nobody sleeps for so short a time.
            for ( int round = 0; done != size; ++round )
                if ( round > cFewRounds )
                    std::this_thread::yield();
        }
    }

    static constexpr int cFewRounds = 1000;

    const std::vector<std::size_t> m_sizes;
    const std::size_t m_chunk;
    const Work m_work;
    std::vector<Step> m_steps;
};

} // namespace physx::detail
