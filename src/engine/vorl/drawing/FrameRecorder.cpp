#include <vorl/drawing/FrameRecorder.h>

#include <thread>

#include <vorl/drawing/RunGuarded.h>
#include <vorl/world/RunInParallel.h>

namespace Vorl
{

/// So many visible records are worth a share.
static constexpr std::size_t cRecordsPerShare = 250;

FrameRecorder::FrameRecorder( Ogre::RenderBackend& backend )
    : m_backend( backend )
{
}

FrameRecorder::~FrameRecorder() = default;

void FrameRecorder::ShareOut( const FramePlan& plan, int maxWorkers )
{
    std::size_t total = 0;
    for ( const PlannedView& view : plan.views )
        total += view.camera->visible.size();
    const std::size_t count = std::min( GetParallelThreadCount( total / cRecordsPerShare ), maxWorkers );

    m_shares.clear();
    m_divided.clear();
    std::size_t seen = 0;
    for ( const PlannedView& view : plan.views )
    {
        // Rounded as they add up, so that there are no more shares than threads.
        const auto getShare = [&] { return total != 0 ? ( seen * count + total / 2 ) / total : 0; };
        const std::size_t begin = getShare();
        seen += view.camera->visible.size();
        const Share share{ m_shares.size(), std::max<std::size_t>( getShare() - begin, 1 ) };
        for ( std::size_t i = 0; i < share.count; ++i )
        {
            if ( share.count > 1 )
                m_divided.push_back( m_shares.size() );
            if ( m_shares.size() == m_recorders.size() )
            {
                m_recorders.push_back( MakeUnique<ViewRecorder>( m_backend, !m_recorders.empty() ) );
                m_queues.push_back( &m_recorders.back()->GetQueue() );
            }
            m_recorders[m_shares.size()]->Begin( plan, view, { i, share.count } );
            m_shares.push_back( share );
        }
    }
}

void FrameRecorder::Record( const FramePlan& plan, int maxWorkers )
{
    ShareOut( plan, maxWorkers );
    m_nextDivided = m_collectedCount = 0;
    RunInParallel(
        m_shares.size(),
        [this]( std::size_t index )
        {
            CollectDivided();
            const auto& [first, count] = m_shares[index];
            if ( count == 1 )
                m_recorders[index]->Collect();
            m_recorders[index]->Record( { m_queues.data() + first, count } );
        },
        maxWorkers );
}

void FrameRecorder::CollectDivided()
{
    for ( std::size_t next = m_nextDivided++; next < m_divided.size(); next = m_nextDivided++ )
    {
        RunGuarded( [&] { m_recorders[m_divided[next]]->Collect(); } );
        ++m_collectedCount;
    }
    // Others are at the last ones. To sleep until they are done and then be woken would take longer.
    while ( m_collectedCount < m_divided.size() )
        std::this_thread::yield();
}

void FrameRecorder::AddContextsTo( std::vector<Ogre::RenderContext*>& contexts ) const
{
    for ( std::size_t i = 0; i < m_shares.size(); ++i )
        contexts.push_back( &m_recorders[i]->GetContext() );
}

void FrameRecorder::AddMatricesTo( DrawHistory& history ) const
{
    for ( std::size_t i = 0; i < m_shares.size(); ++i )
        m_recorders[i]->AddMatricesTo( history );
}

} // namespace Vorl
