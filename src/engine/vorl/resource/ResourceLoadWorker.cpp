#include <vorl/resource/ResourceLoadWorker.h>

#include <algorithm>

#include <vorl/config/ConfigVariable.h>
#include <vorl/io/Path.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/platform/Thread.h>
#include <vorl/report/Message.h>
#include <vorl/report/ReadingScope.h>
#include <vorl/report/Report.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/resource/ResourceManagerListener.h>
#include <vorl/resource/ResourcePlugin.h>
#include <vorl/vfs/Vfs.h>

namespace Vorl
{

namespace
{
ConfigVariable<bool> g_verboseResourceLoading( "verbose_resource_loading", 4, true );

constexpr int cMostGuests = 200; // on one thread's stack

thread_local const ResourceLoadWorker* t_worker = nullptr; ///< whose thread this is
thread_local ResourceLoadJob* t_job = nullptr;             ///< what it prepares
thread_local int t_guests = 0;
thread_local Deque<UniquePtr<ResourceLoadJob>>* t_ended =
    nullptr; ///< what the listeners have not heard of yet

/// One of the application's settings; programs without an application have the default.
unsigned GetSetting( const char* name, unsigned defaultValue )
{
    const auto* setting =
        dynamic_cast<const ConfigVariable<unsigned>*>( GetConfigVarRegistry()->Find( name ) );
    return setting ? setting->Get() : defaultValue;
}

template<class... Reason>
void ReportFailure( const Resource& resource, const Reason&... reason )
{
    Assert(
        Message( "ERROR: can NOT load resource: '", resource.GetName().View(), "' because ", reason... ) );
}

/// What the listener throws is reported, so that the others get their turn.
void Tell( ResourceManagerListener& listener, const ResourceLoadJob& job )
{
    const auto report = [&]( const auto&... reason )
    {
        Assert( Message(
            "ERROR: a listener of resource '", job.resource->GetName().View(), "' failed", reason... ) );
    };
    try
    {
        if ( job.hasFailed )
            listener.OnResourceFailed( job.resource );
        else if ( job.replaced )
            listener.OnResourceReplaced( job.replaced, job.resource );
        else
            listener.OnResourceLoaded( job.resource );
    }
    catch ( const std::exception& exception )
    {
        report( ": ", exception.what() );
    }
    catch ( ... )
    {
        report();
    }
}
} // namespace

ResourceLoadWorker::ResourceLoadWorker( ResourceManager& manager, Vfs* vfs )
    : m_manager( manager )
    , m_vfs( vfs )
    , m_threadCount( std::max( GetSetting( "resource_manager_thread_count", 2 ), 1u ) )
    , m_buffers( GetSetting( "resource_manager_worker_buffer_count", 32 ) )
{
}

ResourceLoadWorker::~ResourceLoadWorker()
{
    Stop();
}

void ResourceLoadWorker::Stop()
{
    std::unique_lock lock( m_mutex );
    m_workerRunning = false;
    m_wake.notify_all();
    // The last jobs may still add threads.
    while ( !m_threads.empty() )
    {
        std::thread thread = std::move( m_threads.back() );
        m_threads.pop_back();
        lock.unlock();
        thread.join();
        lock.lock();
    }
}

bool ResourceLoadWorker::IsBroken( const Resource& resource ) const
{
    const std::lock_guard lock( m_mutex );
    const auto found = m_broken.find( &resource );
    return found != m_broken.end() && found->second == s_arrivalCount &&
           resource.m_state == ResourceState::Failed;
}

bool ResourceLoadWorker::IsBusy() const
{
    const std::lock_guard lock( m_mutex );
    return !m_queue.empty();
}

void ResourceLoadWorker::Prepare( const SharedPtr<Resource>& resource, ResourcePlugin* plugin )
{
    Add( MakeUnique<Job>( resource, plugin ) );
}

void ResourceLoadWorker::PrepareFile(
    const SharedPtr<Resource>& resource, ResourcePlugin* plugin, UtfStringView path )
{
    if ( path.empty() )
        ReportFailure( *resource, "it has no associated file!" );
    Add( MakeUnique<Job>( resource, plugin, path, true ) );
}

void ResourceLoadWorker::Reload( StringHash name, ResourcePlugin* plugin )
{
    const SharedPtr<Resource> resource = plugin->Find( name );
    if ( resource && resource->GetState() != ResourceState::Unloaded )
        if ( const UtfString path = plugin->FindFile( name ); !path.empty() || plugin->NeedsNoFile( name ) )
            Add( MakeUnique<Job>( plugin->CreateSuccessor( name ), plugin, path, !path.empty(), resource ) );
}

void ResourceLoadWorker::Add( UniquePtr<Job> job )
{
    const bool isReload = job->replaced != nullptr;
    SharedPtr<Resource> unused; // goes after the lock, as a resource's destructor may take others
    bool isRefused;
    {
        const std::lock_guard lock( m_mutex );
        // An earlier edit may have arrived since; under the lock none does.
        if ( isReload )
            unused = std::exchange( job->replaced, job->plugin->Find( job->replaced->m_key ) );
        if ( Job* present = m_queue.Find( job->GetKnown() ) )
        {
            present->isOutdated |= isReload;
            return;
        }
        if ( isReload && !job->replaced->IsLoaded() ) // it has failed: it gets another try
            unused = std::exchange( job->resource, std::exchange( job->replaced, nullptr ) );
        if ( job->resource->IsLoaded() )
            return;
        isRefused = !m_workerRunning && t_worker != this;
        job->resource->m_state = isRefused ? ResourceState::Failed : ResourceState::Loading;
        if ( !isRefused )
        {
            m_queue.Add( std::move( job ) );
            WakeFreeThread();
        }
    }
    if ( isRefused && !isReload )
        Assert( "m_workerRunning" );
}

void ResourceLoadWorker::ThreadMain()
{
    SetCurrentThreadName( "ResourceLoader" );
    Deque<UniquePtr<Job>> ended;
    t_ended = &ended;
    t_worker = this;
    std::unique_lock lock( m_mutex );
    --m_idleThreads;
    while ( m_workerRunning || !m_queue.empty() )
        if ( Job* job = TakeJob() )
        {
            ++m_activeThreads;
            if ( m_queue.HasReady() )
                WakeFreeThread();
            lock.unlock();
            Run( *job );
            Announce();
            lock.lock();
            --m_activeThreads;
        }
        else if ( !BreakCircle() )
        {
            ++m_idleThreads;
            m_wake.wait( lock );
            --m_idleThreads;
        }
}

void ResourceLoadWorker::Run( Job& job )
{
    for ( ;; )
    {
        // The end of its last dependency brings the job back.
        if ( !job.hasFailed && !RequestDependencies( job ) )
            return;
        if ( job.hasFailed || job.isPrepared )
            return Finish( job );
        job.ownDependencies = job.requestedDependencies;
        job.isPrepared = true;
        const std::uint32_t arrivals = s_arrivalCount;
        job.hasFailed = !Prepare( job );
        const std::lock_guard lock( m_mutex );
        if ( job.hasFailed && !job.replaced )
            m_broken[job.resource.get()] = arrivals;
    }
}

/// Asks for the dependencies that have been named since the last time. True when the job can go on.
bool ResourceLoadWorker::RequestDependencies( Job& job )
{
    Resource& resource = *job.resource;
    const bool isNew = job.requestedDependencies < resource.m_dependencies.size();
    for ( ; job.requestedDependencies < resource.m_dependencies.size(); ++job.requestedDependencies )
    {
        const Resource::Dependency& dependency = resource.m_dependencies[job.requestedDependencies];
        ResourcePlugin* plugin = m_manager.GetPlugin( dependency.type );
        const SharedPtr<Resource> needed = plugin ? plugin->Find( dependency.name.GetStringHash() ) : nullptr;
        if ( !needed && plugin )
            plugin->Await( dependency.name.GetStringHash() );
        if ( !needed && dependency.isOptional )
        {
            if ( plugin && IsLoggingEnabled() )
            {
                const ReadingScope scope( ToSystemPath( job.path ).View() );
                LogWithLocation(
                    Message( "it names `", dependency.name.GetString(), "`, which does not exist" ) );
            }
            continue;
        }
        if ( !needed )
        {
            ReportFailure( resource, "it needs '", dependency.name.GetString(), "', which does NOT exist!" );
            job.hasFailed = true;
            continue;
        }
        resource.m_held.push_back( needed );
        if ( needed->IsLoaded() )
            continue;
        if ( needed->GetState() != ResourceState::Loading && !IsBroken( *needed ) )
            plugin->QueueLoad( needed, *this );

        const std::lock_guard lock( m_mutex );
        if ( needed->IsLoaded() )
            continue;
        if ( Job* other = m_queue.Find( needed.get() ) )
            m_queue.AddNeed( job, *other );
        else if ( !dependency.isOptional )
            job.failedDependency = needed;
    }

    if ( isNew )
    {
        const std::lock_guard lock( m_mutex );
        if ( !job.needed.empty() )
        {
            m_queue.Park( job );
            WakeThreads();
            return false;
        }
    }
    if ( job.circularDependency )
        ReportFailure(
            resource, "'", job.circularDependency->GetName().View(), "', which it needs, needs it as well!" );
    else if ( job.failedDependency )
        ReportFailure( resource, "'", job.failedDependency->GetName().View(),
            "', which it needs, could not be loaded!" );
    job.hasFailed |= job.circularDependency || job.failedDependency;
    return true;
}

bool ResourceLoadWorker::Prepare( Job& job )
{
    const ProfilerScope zone( "PrepareResource" );
    const Resource& resource = *job.resource;
    if ( job.hasFile && job.path.empty() )
        return false;
    MemoryStream file = m_buffers.Take();
    bool isPrepared = false;
    if ( job.hasFile && m_vfs->RequestAndWait( job.path, &file ).error != VfsError::None )
        ReportFailure( resource, "its file cannot be read: ", job.path.View() );
    else
    {
        const auto reportBroken = [&]( const auto&... detail )
        {
            // Files of several types may give one name.
            const UtfString path = job.plugin->ResourcePlugin::GetResourceName( job.path );
            if ( path.empty() || path == resource.GetName() )
                ReportFailure( resource, "its data is broken", detail... );
            else
                ReportFailure( resource, "its data is broken", detail..., " (", path.View(), ")" );
        };
        Job* const host = std::exchange( t_job, &job );
        try
        {
            {
                const ReadingScope scope(
                    job.hasFile ? ToSystemPath( job.path ).View() : resource.GetName().View() );
                isPrepared = job.plugin->Prepare( *job.resource, file );
            }
            if ( !isPrepared )
                reportBroken( "!" );
        }
        catch ( const std::exception& exception )
        {
            reportBroken( ": ", exception.what() );
        }
        catch ( ... )
        {
            reportBroken( "!" );
        }
        t_job = host;
    }
    m_buffers.Return( std::move( file ) );
    return isPrepared;
}

void ResourceLoadWorker::Finish( Job& job )
{
    const SharedPtr<Resource> resource = job.resource;
    if ( job.hasFailed )
    {
        if ( job.isPrepared )
        {
            job.plugin->Unload( *resource );
            resource->m_dependencies.erase(
                resource->m_dependencies.begin() + job.ownDependencies, resource->m_dependencies.end() );
        }
        resource->m_held.clear();
    }
    {
        const std::lock_guard lock( m_mutex );
        resource->m_state = job.hasFailed ? ResourceState::Failed : ResourceState::Loaded;
        if ( job.hasFailed )
            resource->m_hasBeenMissed = true;
        if ( job.replaced && !job.hasFailed )
        {
            job.plugin->Replace( resource );
            job.replaced->m_state = ResourceState::Replaced;
        }
        t_ended->push_back( m_queue.Remove( job ) );
        if ( m_queue.empty() )
            m_wake.notify_all();
        if ( !job.dependents.empty() )
            WakeThreads();
        else
            m_progress.notify_all(); // a listener that waits is no dependent
    }
    ResourceManager::NoteChange();
    resource->m_state.notify_all();
}

/// Not before the thread is out of all plug-ins: a listener may wait for what one of them prepares.
void ResourceLoadWorker::Announce()
{
    for ( ; !t_ended->empty(); t_ended->pop_front() )
    {
        const Job& job = *t_ended->front();
        const SharedPtr<Resource>& resource = job.resource;
        if ( g_verboseResourceLoading.Get() && !job.hasFailed )
            LogWithLocation(
                Message( "Loaded ", resource->GetTypeName(), " '", resource->GetName().View(), "'" ) );
        job.plugin->VisitListeners( [&]( ResourceManagerListener& listener ) { Tell( listener, job ); } );
        if ( job.isOutdated )
            Reload( resource->m_key, job.plugin );
    }
}

void ResourceLoadWorker::Wait( const SharedPtr<Resource>& resource )
{
    if ( t_worker == this )
        return WaitAsWorker( *resource );

    std::unique_lock lock( m_mutex );
    m_queue.AddWait( *resource );
    if ( m_waitingThreads > 0 )
        WakeFreeThread();
    lock.unlock();
    if ( m_vfs->IsFileSystemThread() )
        while ( resource->GetState() == ResourceState::Loading )
            m_vfs->Update();
    else
        resource->m_state.wait( ResourceState::Loading );
    lock.lock();
    m_queue.RemoveWait( *resource );
}

void ResourceLoadWorker::WaitForSuccessor( const Resource& resource )
{
    if ( t_worker == this && t_job )
        WaitAsWorker( resource, true );
}

void ResourceLoadWorker::WaitAsWorker( const Resource& resource, bool evenIfLoaded )
{
    Job* const own = t_job; // none when it is a listener that waits
    std::unique_lock lock( m_mutex );
    Job* const awaited = resource.IsLoaded() && !evenIfLoaded ? nullptr : m_queue.Find( &resource );
    if ( !awaited )
        return;
    if ( t_guests == cMostGuests )
    {
        lock.unlock();
        return ReportFailure( resource, "too many resources wait for one another; name it as a dependency!" );
    }
    if ( own )
    {
        own->stage = Job::Stage::Suspended;
        m_queue.AddNeed( *own, *awaited );
    }
    m_queue.AddWait( resource );
    while ( own ? !own->needed.empty() : resource.GetState() == ResourceState::Loading )
        if ( Job* guest = m_queue.TakeFor( resource ) )
            RunGuest( *guest, lock );
        else
        {
            --m_activeThreads;
            ++m_waitingThreads;
            if ( !BreakCircle() )
            {
                if ( m_queue.HasReady() )
                    WakeFreeThread();
                m_progress.wait( lock );
            }
            --m_waitingThreads;
            ++m_activeThreads;
        }
    m_queue.RemoveWait( resource );
    if ( !own )
        return;
    own->stage = Job::Stage::Running;
    const SharedPtr<Resource> refused = std::exchange( own->circularDependency, nullptr );
    lock.unlock();
    if ( refused )
        ReportFailure( resource, "'", own->resource->GetName().View(), "', which it needs, waits for it!" );
}

void ResourceLoadWorker::RunGuest( Job& guest, std::unique_lock<std::mutex>& lock )
{
    Job* const host = t_job;
    if ( host )
        host->guest = &guest;
    ++t_guests;
    lock.unlock();
    Run( guest );
    lock.lock();
    --t_guests;
    if ( host )
        host->guest = nullptr;
}

/// A thread beyond the set number only stands in for one that sleeps, and takes nothing that could wait.
ResourceLoadJob* ResourceLoadWorker::TakeJob()
{
    if ( m_activeThreads + m_waitingThreads < m_threadCount )
        return m_queue.Take();
    return m_activeThreads < m_threadCount ? m_queue.TakeAwaited() : nullptr;
}

/// Only when no thread is at work: until then jobs come and go.
bool ResourceLoadWorker::BreakCircle()
{
    if ( m_activeThreads > 0 || !m_queue.BreakCircle() )
        return false;
    WakeThreads();
    return true;
}

void ResourceLoadWorker::WakeThreads()
{
    m_progress.notify_all();
    WakeFreeThread();
}

/// Has a thread look what there is to do, unless as many as there should be are at work: then the next one that is
/// done looks.
void ResourceLoadWorker::WakeFreeThread()
{
    if ( m_activeThreads >= m_threadCount )
        return;
    if ( m_idleThreads > 0 )
        m_wake.notify_one();
    else if ( m_activeThreads + m_waitingThreads < m_threadCount + cSpareThreads )
    {
        m_threads.emplace_back( &ResourceLoadWorker::ThreadMain, this );
        ++m_idleThreads;
    }
}

} // namespace Vorl
