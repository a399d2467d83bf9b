#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/concurrent/ConcurrentRingBuffer.h>
#include <vorl/drawing/RenderContext.h>

namespace Vorl
{

/// So many contexts, which jobs borrow and which are executed together, in the order in which they were made.
///
///     pool.Begin();
///     ... on workers: const auto context = pool.AcquireRenderContext(); record( *context ); ...
///     record( pool.GetLastRenderContext() ); // what has to come after all jobs
///     pool.End();
class FixedThreadRenderContextPool
{
public:
    struct Releaser
    {
        FixedThreadRenderContextPool* pool;

        void operator()( RenderContext* context ) const;
    };

    /// Gives the context back when it goes.
    using Loan = std::unique_ptr<RenderContext, Releaser>;

    /// A size below 1 is reported and counts as 1.
    FixedThreadRenderContextPool( Ogre::RenderBackend& backend, int poolSize, UtfStringView name );
    ~FixedThreadRenderContextPool();

    int GetSize() const { return int( m_poolSize ); }

    /// From any thread; it waits while all are borrowed.
    Loan AcquireRenderContext();

    // For the thread that draws, while none is borrowed.
    void Begin();
    RenderContext& GetLastRenderContext();
    void End();

private:
    Ogre::RenderBackend& m_backend;
    const UtfString m_name;
    const std::size_t m_poolSize;
    ConcurrentRingBuffer<RenderContext*> m_freeVec{ m_poolSize };
    Vector<UniquePtr<RenderContext>> m_contexts;
    std::vector<Ogre::RenderContext*> m_toExecute;
};

} // namespace Vorl
