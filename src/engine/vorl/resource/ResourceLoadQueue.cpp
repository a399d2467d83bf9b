#include <vorl/resource/ResourceLoadQueue.h>

#include <algorithm>

namespace Vorl
{

using Stage = ResourceLoadJob::Stage;

static void EraseOne( auto& list, const auto& element )
{
    list.erase( std::find( list.begin(), list.end(), element ) );
}

ResourceLoadJob* ResourceLoadQueue::Find( const Resource* resource ) const
{
    const auto found = m_jobs.find( resource );
    return found == m_jobs.end() ? nullptr : found->second.get();
}

void ResourceLoadQueue::Add( UniquePtr<Job> job )
{
    const Resource* const known = job->GetKnown();
    m_jobs.emplace( known, std::move( job ) );
    m_ready.push_back( known );
}

UniquePtr<ResourceLoadJob> ResourceLoadQueue::Remove( Job& job )
{
    for ( Job* dependent : job.dependents )
    {
        if ( job.hasFailed && dependent->stage != Stage::Suspended && !IsOptional( *dependent, job ) )
            dependent->failedDependency = job.resource;
        RemoveNeed( *dependent, job );
    }
    const auto found = m_jobs.find( job.GetKnown() );
    UniquePtr<Job> ended = std::move( found->second );
    m_jobs.erase( found );
    return ended;
}

bool ResourceLoadQueue::IsOptional( const Job& job, const Job& needed )
{
    return job.stage != Stage::Suspended && !job.resource->CannotDoWithout( *needed.resource );
}

void ResourceLoadQueue::AddNeed( Job& job, Job& needed )
{
    job.needed.push_back( &needed );
    needed.dependents.push_back( &job );
}

void ResourceLoadQueue::RemoveNeed( Job& job, const Job& needed )
{
    EraseOne( job.needed, &needed );
    if ( job.needed.empty() && job.stage == Stage::Parked )
    {
        job.stage = Stage::Ready;
        m_ready.push_back( job.GetKnown() );
    }
}

void ResourceLoadQueue::Park( Job& job )
{
    job.stage = Stage::Parked;
    for ( auto needed = job.needed.rbegin(); needed != job.needed.rend(); ++needed )
        if ( ( *needed )->stage == Stage::Ready )
            m_ready.push_front( ( *needed )->GetKnown() );
}

void ResourceLoadQueue::RemoveWait( const Resource& resource )
{
    EraseOne( m_awaited, &resource );
}

bool ResourceLoadQueue::HasReady()
{
    for ( ; !m_ready.empty(); m_ready.pop_front() )
        if ( const Job* job = Find( m_ready.front() ); job && job->stage == Stage::Ready )
            return true;
    return false;
}

ResourceLoadJob* ResourceLoadQueue::Take()
{
    if ( !HasReady() )
        return nullptr;
    Job* job = Find( m_ready.front() );
    job->stage = Stage::Running;
    m_ready.pop_front();
    return job;
}

ResourceLoadJob* ResourceLoadQueue::TakeFor( const Resource& resource )
{
    ++m_searches;
    Vector<Job*> open;
    const auto take = [&]( Job* job )
    {
        if ( job->stage == Stage::Ready )
        {
            job->stage = Stage::Running;
            return true;
        }
        if ( std::exchange( job->search, m_searches ) != m_searches )
            open.push_back( job );
        return false;
    };
    if ( Job* job = Find( &resource ); job && take( job ) )
        return job;
    while ( !open.empty() )
    {
        const Job* const job = open.back();
        open.pop_back();
        for ( Job* needed : job->needed )
            if ( take( needed ) )
                return needed;
    }
    return nullptr;
}

ResourceLoadJob* ResourceLoadQueue::TakeAwaited()
{
    for ( const Resource* resource : m_awaited )
        if ( Job* job = TakeFor( *resource ) )
            return job;
    return nullptr;
}

bool ResourceLoadQueue::BreakCircle()
{
    for ( const Resource* resource : m_awaited )
        if ( BreakCircleBehind( Find( resource ) ) )
            return true;
    return !m_jobs.empty() && BreakCircleBehind( m_jobs.begin()->second.get() );
}

bool ResourceLoadQueue::BreakCircleBehind( Job* job )
{
    const auto next = []( const Job* from ) -> Job* {
        return from->guest ? from->guest : from->needed.empty() ? nullptr : from->needed.front();
    };
    ++m_searches;
    // Up to the need that closes the circle, so that what was asked for ends last.
    for ( ; job; job = next( job ) )
    {
        job->search = m_searches;
        if ( next( job ) && next( job )->search == m_searches )
            break;
    }
    if ( !job )
        return false;

    // One that has a guest could not go on even if it were told to. Best is one that can do without.
    while ( job->guest )
        job = job->guest;
    for ( Job *const first = job, *other = next( job ); other != first; other = next( other ) )
        if ( !other->guest && IsOptional( *other, *next( other ) ) )
            job = other;
    Job& needed = *job->needed.front();
    if ( IsOptional( *job, needed ) )
        EraseOne( job->resource->m_held, needed.resource ); // or they would keep each other for ever
    else
        job->circularDependency = needed.resource;
    EraseOne( needed.dependents, job );
    RemoveNeed( *job, needed );
    return true;
}

} // namespace Vorl
