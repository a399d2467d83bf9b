#include <platform/gpu/Machine.h>

#include <algorithm>
#include <utility>

#include <platform/gpu/Queue.h>

namespace Gpu
{

void Machine::Reset()
{
    const std::lock_guard lock( mutex );
    cards.clear();
    cards.emplace_back();
    tearing = debugLayerInstalled = draws = true;
    debugLayer = gpuValidation = breadcrumbs = false;
    m_pace = Pace::Free;
    m_allowed = 0;
    m_failures.clear();
    m_withheld.clear();
    m_complaints.clear();
}

void Machine::SetPace( Pace pace )
{
    const std::lock_guard lock( mutex );
    m_pace = pace;
    m_allowed = 0;
    changed.notify_all();
}

void Machine::LetThrough( unsigned submissions )
{
    std::unique_lock lock( mutex );
    m_allowed += submissions;
    changed.notify_all();
    changed.wait( lock, [this] { return std::ranges::none_of( m_queues, &Queue::IsBusy ); } );
}

void Machine::Finish()
{
    std::unique_lock lock( mutex );
    ++m_finishing;
    changed.notify_all();
    // Not until the queues are idle: another thread may keep them busy for ever.
    for ( Queue* queue : m_queues )
        queue->m_due = queue->m_given;
    const auto isBehind = []( const Queue* queue ) { return queue->m_done < queue->m_due; };
    changed.wait( lock, [&] { return std::ranges::none_of( m_queues, isBehind ); } );
    --m_finishing;
}

void Machine::Lose( Card& card )
{
    const std::lock_guard lock( mutex );
    card.lost = true;
    changed.notify_all();
}

void Machine::Fail( const std::string& function, std::int32_t result, unsigned times, unsigned successes )
{
    const std::lock_guard lock( mutex );
    m_failures[function] = { result, times, successes };
}

std::int32_t Machine::TakeFailure( std::string_view function )
{
    const std::lock_guard lock( mutex );
    const auto found = m_failures.find( function );
    if ( found == m_failures.end() || found->second.times == 0 )
        return 0;
    Failure& failure = found->second;
    if ( failure.successes > 0 )
    {
        --failure.successes;
        return 0;
    }
    --failure.times;
    return failure.result;
}

void Machine::Withhold( const std::string& interfaceName )
{
    const std::lock_guard lock( mutex );
    m_withheld.push_back( interfaceName );
}

bool Machine::IsWithheld( std::string_view interfaceName )
{
    const std::lock_guard lock( mutex );
    return std::ranges::count( m_withheld, interfaceName ) > 0;
}

void Machine::Complain( const std::string& text )
{
    constexpr std::size_t cMaxComplaints = 1000;
    const std::lock_guard lock( mutex );
    if ( m_complaints.size() < cMaxComplaints )
        m_complaints.push_back( text );
}

std::vector<std::string> Machine::TakeComplaints()
{
    const std::lock_guard lock( mutex );
    return std::exchange( m_complaints, {} );
}

Machine& GetMachine()
{
    static Machine& s_machine = *new Machine; // never destroyed: queues may outlive main
    return s_machine;
}

} // namespace Gpu
