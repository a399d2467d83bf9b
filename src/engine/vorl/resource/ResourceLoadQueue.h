#pragma once

#include <vorl/base/Deque.h>
#include <vorl/base/UnorderedMap.h>
#include <vorl/memory/UniquePtr.h>
#include <vorl/resource/ResourceLoadJob.h>

namespace Vorl
{

/// The jobs of a ResourceLoadWorker: which of them need which, and whose turn it is. It knows no threads, and is
/// used under the worker's lock.
class ResourceLoadQueue
{
public:
    using Job = ResourceLoadJob;

    bool empty() const { return m_jobs.empty(); }

    Job* Find( const Resource* resource ) const;
    void Add( UniquePtr<Job> job );

    /// Takes out a job that has ended. Those that needed nothing else become ready.
    UniquePtr<Job> Remove( Job& job );

    static void AddNeed( Job& job, Job& needed );

    /// Puts a running job aside until it needs no other. These come before all that is ready already, so that
    /// little is begun and not finished.
    void Park( Job& job );

    /// Somebody begins, or ceases, to wait for a resource.
    void AddWait( const Resource& resource ) { m_awaited.push_back( &resource ); }

    void RemoveWait( const Resource& resource );

    bool HasReady();

    /// A ready job, which is running from now on, or null: the next one; one that brings a certain resource nearer;
    /// one that brings any nearer that is waited for.
    Job* Take();
    Job* TakeFor( const Resource& resource );
    Job* TakeAwaited();

    /// For when no thread has anything to do: takes one need out of a circle of jobs that need each other, so that
    /// it fails, unless it is optional. False when there is no circle.
    bool BreakCircle();

private:
    static bool IsOptional( const Job& job, const Job& needed );
    bool BreakCircleBehind( Job* job );
    void RemoveNeed( Job& job, const Job& needed );

    UnorderedMap<const Resource*, UniquePtr<Job>> m_jobs;
    Deque<const Resource*> m_ready; ///< whose jobs can be taken; some may have been since
    Vector<const Resource*> m_awaited;
    std::uint64_t m_searches = 0;
};

} // namespace Vorl
