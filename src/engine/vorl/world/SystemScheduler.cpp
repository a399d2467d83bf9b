#include <vorl/world/SystemScheduler.h>

#include <condition_variable>
#include <mutex>

#include <vorl/concurrent/TaskGroup.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/Message.h>
#include <vorl/world/PartialOrder.h>
#include <vorl/world/System.h>
#include <vorl/world/SystemExecutor.h>

namespace Vorl
{

void SystemScheduler::AddSystem( System& system, Vector<System*> after )
{
    m_stages.clear();
    m_nodes.push_back( { &system, std::move( after ) } );
}

void SystemScheduler::Clear()
{
    m_stages.clear();
    m_nodes.clear();
}

/// Whether one of the systems that the node runs after is the other, or a group that the other belongs to.
bool SystemScheduler::RunsAfter( const Node& node, const Node& other )
{
    for ( const System* system = other.system; system; system = system->GetParent() )
        if ( std::ranges::find( node.after, system ) != node.after.end() )
            return true;
    return false;
}

/// Whether one of the two writes what the other uses, or runs alone.
bool SystemScheduler::Conflict( const Node& node, const Node& other )
{
    const auto disturbs = []( const System& writer, const System& user )
    {
        const ComponentMask written = writer.GetReadWriteMask();
        return written.IsAll() || !( written & ( user.GetReadWriteMask() | user.GetReadMask() ) ).IsEmpty();
    };
    return disturbs( *node.system, *other.system ) || disturbs( *other.system, *node.system );
}

void SystemScheduler::PrepareStages()
{
    const int count = int( m_nodes.size() );
    PartialOrder order( count );
    for ( int i = count - 1; i >= 0; --i ) // so that the first of a circle is the one that does not wait
        for ( int other = 0; other < count; ++other )
            if ( RunsAfter( m_nodes[i], m_nodes[other] ) && !order.Require( other, i ) )
                Assert(
                    Message( "Systems run after each other in a circle: ", m_nodes[i].system->GetName() ) );
    for ( int i = 0; i < count; ++i )
        for ( int earlier = i - 1; earlier >= 0; --earlier )
            if ( Conflict( m_nodes[i], m_nodes[earlier] ) )
                order.Require( earlier, i ); // unless the names say otherwise

    m_firstOpenStage = 0;
    for ( const int i : order.Sort() )
        Place( m_nodes[i] );
}

void SystemScheduler::Place( Node node )
{
    std::size_t stage = m_firstOpenStage;
    for ( std::size_t i = stage; i < m_stages.size(); ++i )
        for ( const Node& other : m_stages[i] )
            if ( RunsAfter( node, other ) )
                stage = i + 1;
            else if ( Conflict( node, other ) )
                stage = std::max( stage, i );
    if ( node.system->GetReadWriteMask().IsAll() )
    {
        stage = m_stages.size();
        m_firstOpenStage = int( stage ) + 1;
    }
    if ( stage == m_stages.size() )
        m_stages.emplace_back();

    Vector<Node>& nodes = m_stages[stage];
    for ( Node& other : nodes )
        if ( Conflict( node, other ) )
        {
            other.successors.push_back( int( nodes.size() ) );
            ++node.predecessorCount;
        }
    nodes.push_back( std::move( node ) );
}

/// Runs the systems of a stage, each when those before it have finished.
class SystemScheduler::StageRun
{
public:
    StageRun( const Vector<Node>& nodes, float deltaTime, Executor& executor )
        : m_nodes( nodes )
        , m_deltaTime( deltaTime )
        , m_tasks( executor )
        , m_unfinished( int( nodes.size() ) )
    {
        for ( const Node& node : nodes )
            m_predecessorCounts.emplace_back( node.predecessorCount );
    }

    void Run()
    {
        bool isTaken = false;
        for ( std::size_t i = 0; i < m_nodes.size(); ++i )
            if ( m_nodes[i].predecessorCount == 0 )
                Start( int( i ), std::exchange( isTaken, true ) );

        std::unique_lock lock( m_mutex );
        while ( m_unfinished > 0 )
        {
            const int unfinished = m_unfinished;
            lock.unlock();
            while ( m_tasks.RunOne() )
                ;
            lock.lock();
            m_wake.wait( lock, [&] { return m_unfinished != unfinished; } );
        }
    }

private:
    /// Calls a worker for the system, or leaves it to a thread that is about to look for one. To wake a worker takes
    /// longer than many a system.
    void Start( int index, bool callsWorker )
    {
        m_tasks.Add( [this, index] { Execute( index ); }, callsWorker );
    }

    void Execute( int index )
    {
        System& system = *m_nodes[index].system;
        SystemExecutor executor( [this, index] { Finish( index, false ); } );
        system.BeginComponentAccess();
        GetInlineExecutor().Submit( // which reports what the system throws
            [&]
            {
                const ProfilerScope zone( system.GetName() );
                system.Execute( m_deltaTime, executor );
            } );
        system.DropComponentAccess();
        if ( !executor.GoesOn() )
            Finish( index, true );
    }

    /// The calling thread may look for a system next.
    void Finish( int index, bool isFree )
    {
        m_nodes[index].system->EndComponentAccess();
        bool areOthersNeeded = false;
        for ( const int successor : m_nodes[index].successors )
            if ( --m_predecessorCounts[successor] == 0 )
            {
                areOthersNeeded |= !isFree;
                Start( successor, !std::exchange( isFree, false ) );
            }
        const std::lock_guard lock( m_mutex );
        if ( --m_unfinished == 0 || areOthersNeeded )
            m_wake.notify_one();
    }

    const Vector<Node>& m_nodes;
    const float m_deltaTime;
    TaskGroup m_tasks;
    Deque<std::atomic<int>> m_predecessorCounts;
    std::mutex m_mutex;
    std::condition_variable m_wake;
    int m_unfinished; ///< guarded by the mutex
};

void SystemScheduler::Run( float deltaTime, Executor& executor )
{
    if ( m_stages.empty() )
        PrepareStages();
    for ( const Vector<Node>& stage : m_stages )
    {
        StageRun( stage, deltaTime, executor ).Run();
        for ( const Node& node : stage )
            node.system->FlushCommandBuffer();
    }
}

} // namespace Vorl
