#pragma once

#include <atomic>
#include <limits>

#include <vorl/drawing/ViewRecorder.h>
#include <vorl/memory/UniquePtr.h>

namespace Vorl
{

/// Records the views of a frame on all threads. Large views are shared out, so that one alone is recorded by many too;
/// what is drawn, and in which order, is the same for any number of them.
///
///     recorder.Record( plan );
///     recorder.AddContextsTo( contexts ); // in the order in which they are executed
///     recorder.AddMatricesTo( history );
class FrameRecorder
{
public:
    explicit FrameRecorder( Ogre::RenderBackend& backend );
    ~FrameRecorder();

    /// The frame's GPU memory is mapped.
    void Record( const FramePlan& plan, int maxWorkers = std::numeric_limits<int>::max() );

    void AddContextsTo( std::vector<Ogre::RenderContext*>& contexts ) const;
    void AddMatricesTo( DrawHistory& history ) const;

private:
    /// Gives each view recorders for its part of all that is seen, and at least one.
    void ShareOut( const FramePlan& plan, int maxWorkers );

    /// One of a view's.
    struct Share
    {
        std::size_t first; ///< of the view's recorders
        std::size_t count;
    };

    /// Returns when all shares of views that have several are collected, whoever does it.
    void CollectDivided();

    Ogre::RenderBackend& m_backend;
    Vector<UniquePtr<ViewRecorder>> m_recorders; ///< at least as many as there are shares
    Vector<const ViewQueue*> m_queues;           ///< theirs
    Vector<Share> m_shares;                      ///< of all views
    Vector<std::size_t> m_divided;               ///< the shares of views that have several
    std::atomic<std::size_t> m_nextDivided = 0;
    std::atomic<std::size_t> m_collectedCount = 0; ///< of the divided ones
};

} // namespace Vorl
