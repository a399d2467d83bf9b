#include <vorl/resource/ResourceLoadWorker.h>

#include <algorithm>

#include <vorl/config/ConfigVariable.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/platform/Thread.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/resource/ResourceManagerListener.h>
#include <vorl/resource/ResourcePlugin.h>
#include <vorl/vfs/Vfs.h>

namespace Vorl
{

/// A resource on its way. What stands first belongs to the thread that is at it, the rest to the lock.
struct ResourceLoadWorker::Job
{
    SharedPtr<Resource> resource;
    ResourcePlugin* plugin;
    UtfString path; ///< of its file, if it has one
    bool hasFile = false;
    SharedPtr<Resource> replaced; ///< the loaded resource whose place it takes
    bool isPrepared = false;
    bool hasFailed = false;
    std::size_t ownDependencies = 0;       ///< how many were named before it was prepared
    std::size_t requestedDependencies = 0; ///< how many have been asked for

    bool isReady = false;
    bool isOutdated = false; ///< its file has changed meanwhile
    int awaited = 0;         ///< how many other jobs have to end first
    Vector<const Resource*> needed;
    Vector<Job*> dependents;
    const Resource* failedDependency = nullptr;
    const Resource* circularDependency = nullptr; ///< it needs this resource itself
    std::uint64_t search = 0;                     ///< the last one that has come by

    /// What the plug-in has in its table, by which the job is found.
    const Resource* GetKnown() const { return ( replaced ? replaced : resource ).get(); }
};

namespace
{
ConfigVariable<bool> g_verboseResourceLoading( "verbose_resource_loading", 4, true );

constexpr std::int64_t cLargestKeptBuffer = 1024 * 1024;

thread_local const void* t_worker = nullptr; ///< whose thread this is
thread_local void* t_job = nullptr;          ///< what it prepares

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
} // namespace

ResourceLoadWorker::ResourceLoadWorker( ResourceManager& manager, Vfs* vfs )
    : m_manager( manager )
    , m_vfs( vfs )
    , m_threadCount( std::max( GetSetting( "resource_manager_thread_count", 2 ), 1u ) )
    , m_bufferCount( GetSetting( "resource_manager_worker_buffer_count", 32 ) )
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

bool ResourceLoadWorker::IsBusy() const
{
    const std::lock_guard lock( m_mutex );
    return !m_jobs.empty();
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

void ResourceLoadWorker::Reload( const SharedPtr<Resource>& resource, ResourcePlugin* plugin )
{
    if ( resource->GetState() != ResourceState::Unloaded )
        if ( const UtfString path = plugin->FindFile( resource->m_key ); !path.empty() )
            Add( MakeUnique<Job>(
                plugin->Create( plugin->GetResourceName( path ) ), plugin, path, true, resource ) );
}

void ResourceLoadWorker::Add( UniquePtr<Job> job )
{
    const bool isReload = job->replaced != nullptr;
    bool isRefused;
    {
        const std::lock_guard lock( m_mutex );
        if ( Job* present = FindJob( job->GetKnown() ) )
        {
            present->isOutdated |= isReload;
            return;
        }
        if ( isReload && !job->replaced->IsLoaded() )
            job->resource = std::exchange( job->replaced, nullptr ); // it has failed: it gets another try
        if ( job->resource->IsLoaded() )
            return;
        isRefused = !m_workerRunning && t_worker != this;
        job->resource->m_state = isRefused ? ResourceState::Failed : ResourceState::Loading;
        if ( !isRefused )
        {
            Job& added = *job;
            m_jobs.emplace( added.GetKnown(), std::move( job ) );
            MakeReady( added );
        }
    }
    if ( isRefused && !isReload )
        Assert( "m_workerRunning" );
}

void ResourceLoadWorker::ThreadMain()
{
    SetCurrentThreadName( "ResourceLoader" );
    t_worker = this;
    std::unique_lock lock( m_mutex );
    --m_idleThreads;
    while ( m_workerRunning || !m_jobs.empty() )
        if ( Job* job = m_activeThreads < m_threadCount ? TakeReadyJob() : nullptr )
        {
            ++m_activeThreads;
            if ( HasReadyJob() )
                WakeThread();
            lock.unlock();
            Run( *job );
            lock.lock();
            --m_activeThreads;
        }
        else if ( m_activeThreads > 0 || m_jobs.empty() || !BreakCircle() )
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
        job.hasFailed = !Prepare( job );
    }
}

/// Asks for the dependencies that have been named since the last time. True when the job can go on.
bool ResourceLoadWorker::RequestDependencies( Job& job )
{
    Resource& resource = *job.resource;
    Vector<const Resource*> next;
    const bool isNew = job.requestedDependencies < resource.m_dependencies.size();
    job.awaited = 1; // until all are asked for
    for ( ; job.requestedDependencies < resource.m_dependencies.size(); ++job.requestedDependencies )
    {
        const Resource::Dependency& dependency = resource.m_dependencies[job.requestedDependencies];
        ResourcePlugin* plugin = m_manager.GetPlugin( dependency.type );
        const SharedPtr<Resource> needed = plugin ? plugin->Find( dependency.name.GetStringHash() ) : nullptr;
        if ( !needed )
        {
            ReportFailure( resource, "it needs '", dependency.name.GetString(), "', which does NOT exist!" );
            job.hasFailed = true;
            continue;
        }
        resource.m_held.push_back( needed );
        if ( needed->IsLoaded() )
            continue;
        if ( needed->GetState() != ResourceState::Loading )
            plugin->QueueLoad( needed, *this );

        const std::lock_guard lock( m_mutex );
        Job* other = FindJob( needed.get() );
        if ( !other )
        {
            if ( !needed->IsLoaded() )
                job.failedDependency = needed.get();
        }
        else
        {
            ++job.awaited;
            job.needed.push_back( needed.get() );
            other->dependents.push_back( &job );
            if ( other->isReady )
                next.push_back( needed.get() );
        }
    }

    if ( isNew )
    {
        const std::lock_guard lock( m_mutex );
        // They come before all that waits already, so that little is begun and not finished.
        m_ready.insert( m_ready.begin(), next.begin(), next.end() );
        if ( --job.awaited > 0 )
            return false;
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
    MemoryStream file = TakeBuffer();
    bool isPrepared = false;
    if ( job.hasFile && m_vfs->RequestAndWait( job.path, &file ).error != VfsError::None )
        ReportFailure( resource, "its file cannot be read: ", job.path.View() );
    else
    {
        t_job = &job;
        try
        {
            isPrepared = job.plugin->Prepare( *job.resource, file );
            if ( !isPrepared )
                ReportFailure( resource, "its data is broken!" );
        }
        catch ( const std::exception& exception )
        {
            ReportFailure( resource, "its data is broken: ", exception.what() );
        }
        t_job = nullptr;
    }
    KeepBuffer( std::move( file ) );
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
    resource->m_state = job.hasFailed ? ResourceState::Failed : ResourceState::Loaded;
    const bool isReplaced = job.replaced && !job.hasFailed && job.plugin->Replace( job.replaced, resource );
    if ( isReplaced )
        job.replaced->m_state = ResourceState::Replaced;

    UniquePtr<Job> ended;
    {
        const std::lock_guard lock( m_mutex );
        const auto found = m_jobs.find( job.GetKnown() );
        ended = std::move( found->second );
        m_jobs.erase( found );
        for ( Job* dependent : job.dependents )
        {
            if ( job.hasFailed )
                dependent->failedDependency = resource.get();
            if ( --dependent->awaited == 0 )
                MakeReady( *dependent );
        }
        if ( m_jobs.empty() )
            m_wake.notify_all();
    }
    m_progress.notify_all();
    resource->m_state.notify_all();

    if ( g_verboseResourceLoading.Get() && !job.hasFailed )
        LogWithLocation(
            Message( "Loaded ", resource->GetTypeName(), " '", resource->GetName().View(), "'" ) );
    job.plugin->VisitListeners(
        [&]( ResourceManagerListener& listener )
        {
            if ( isReplaced )
                listener.OnResourceReplaced( job.replaced, resource );
            else if ( job.hasFailed )
                listener.OnResourceFailed( resource );
            else
                listener.OnResourceLoaded( resource );
        } );
    if ( job.isOutdated )
        Reload( isReplaced || !job.replaced ? resource : job.replaced, job.plugin );
}

void ResourceLoadWorker::Wait( const SharedPtr<Resource>& resource )
{
    if ( t_worker == this )
        WaitAsWorker( *resource );
    else if ( m_vfs->IsFileSystemThread() )
        while ( resource->GetState() == ResourceState::Loading )
            m_vfs->Update();
    else
        resource->m_state.wait( ResourceState::Loading );
}

/// Another thread takes the place of the one that waits, so that what it needs is done.
void ResourceLoadWorker::WaitAsWorker( const Resource& resource )
{
    Job* const own = static_cast<Job*>( t_job );
    bool isInVain;
    {
        std::unique_lock lock( m_mutex );
        --m_activeThreads;
        WakeThread();
        if ( own )
            own->needed.push_back( &resource );
        m_progress.wait( lock, [&] { return !FindJob( &resource ) || ( own && own->circularDependency ); } );
        isInVain = FindJob( &resource );
        if ( own )
        {
            own->needed.pop_back();
            own->circularDependency = nullptr;
        }
        ++m_activeThreads;
    }
    if ( isInVain )
        ReportFailure( resource, "'", own->resource->GetName().View(), "', which it needs, waits for it!" );
}

/// When no thread has anything to do, the jobs that are left need each other. Takes one need out of such a circle,
/// so that it fails. True when that has made a job ready.
bool ResourceLoadWorker::BreakCircle()
{
    ++m_searches;
    Job* job = m_jobs.begin()->second.get();
    Job* next;
    while ( ( next = FindNeeded( *job ) ) && std::exchange( next->search, m_searches ) != m_searches )
        job = next;
    if ( !next )
        return false; // it has just got what it needed

    job->circularDependency = next->resource.get();
    const auto waiting = std::find( next->dependents.begin(), next->dependents.end(), job );
    if ( waiting == next->dependents.end() )
    {
        m_progress.notify_all(); // its plug-in waits
        return false;
    }
    next->dependents.erase( waiting );
    job->needed.erase( std::find( job->needed.begin(), job->needed.end(), next->GetKnown() ) );
    if ( --job->awaited > 0 )
        return BreakCircle();
    MakeReady( *job );
    return true;
}

ResourceLoadWorker::Job* ResourceLoadWorker::FindJob( const Resource* resource )
{
    const auto found = m_jobs.find( resource );
    return found == m_jobs.end() ? nullptr : found->second.get();
}

/// One of the jobs that a job waits for, if it does.
ResourceLoadWorker::Job* ResourceLoadWorker::FindNeeded( const Job& job )
{
    for ( const Resource* needed : job.needed )
        if ( Job* found = FindJob( needed ) )
            return found;
    return nullptr;
}

bool ResourceLoadWorker::HasReadyJob()
{
    for ( ; !m_ready.empty(); m_ready.pop_front() )
        if ( const Job* job = FindJob( m_ready.front() ); job && job->isReady )
            return true;
    return false;
}

ResourceLoadWorker::Job* ResourceLoadWorker::TakeReadyJob()
{
    if ( !HasReadyJob() )
        return nullptr;
    Job* job = FindJob( m_ready.front() );
    job->isReady = false;
    m_ready.pop_front();
    return job;
}

void ResourceLoadWorker::MakeReady( Job& job )
{
    job.isReady = true;
    m_ready.push_back( job.GetKnown() );
    WakeThread();
}

/// Has a thread look what there is to do, unless as many as there should be are at work: then the next one that is
/// done looks.
void ResourceLoadWorker::WakeThread()
{
    if ( m_activeThreads >= m_threadCount )
        return;
    if ( m_idleThreads > 0 )
        m_wake.notify_one();
    else
    {
        m_threads.emplace_back( &ResourceLoadWorker::ThreadMain, this );
        ++m_idleThreads;
    }
}

MemoryStream ResourceLoadWorker::TakeBuffer()
{
    const std::lock_guard lock( m_bufferMutex );
    if ( m_buffers.empty() )
        return {};
    MemoryStream buffer = std::move( m_buffers.back() );
    m_buffers.pop_back();
    return buffer;
}

void ResourceLoadWorker::KeepBuffer( MemoryStream&& buffer )
{
    buffer.Clear();
    const std::lock_guard lock( m_bufferMutex );
    if ( m_buffers.size() < m_bufferCount && buffer.GetCapacity() <= cLargestKeptBuffer )
        m_buffers.push_back( std::move( buffer ) );
}

} // namespace Vorl
