#include <platform/gpu/Queue.h>

#include <algorithm>

#include <pthread.h>

#include <platform/gpu/Executor.h>
#include <platform/gpu/Machine.h>

namespace Gpu
{

std::uint64_t Fence::GetValue() const
{
    const std::lock_guard lock( GetMachine().mutex );
    return Read();
}

void Fence::Signal( std::uint64_t value )
{
    const std::lock_guard lock( GetMachine().mutex );
    Write( value );
}

void Fence::Write( std::uint64_t value )
{
    m_value = value;
    std::erase_if( m_events, [this]( const auto& event )
        { return event.first <= Read() && ( Win32::SetEvent( event.second ), true ); } );
    GetMachine().changed.notify_all();
}

void Fence::Wait( std::uint64_t value )
{
    std::unique_lock lock( GetMachine().mutex );
    m_wanted = std::max( m_wanted, value );
    GetMachine().changed.notify_all();
    GetMachine().changed.wait( lock, [&] { return Read() >= value; } );
}

bool Fence::Poll( std::uint64_t value )
{
    const std::lock_guard lock( GetMachine().mutex );
    if ( m_wanted < value )
    {
        m_wanted = value;
        GetMachine().changed.notify_all();
    }
    return Read() >= value;
}

void Fence::SetEventAt( std::uint64_t value, Win32::HANDLE event )
{
    const std::lock_guard lock( GetMachine().mutex );
    m_wanted = std::max( m_wanted, value );
    m_events.emplace_back( value, event );
    Write( m_value );
}

Queue::Queue( std::shared_ptr<Device> device, Kind kind )
    : m_device( std::move( device ) )
    , m_kind( kind )
    , m_thread( [this] { Work(); } )
{
    const std::lock_guard lock( GetMachine().mutex );
    GetMachine().m_queues.push_back( this );
}

Queue::~Queue()
{
    Machine& machine = GetMachine();
    std::unique_lock lock( machine.mutex );
    const bool unfinished =
        std::ranges::any_of( m_items, []( const Item& item ) { return item.list != nullptr; } );
    std::erase( machine.m_queues, this );
    m_ending = true;
    machine.changed.notify_all();
    lock.unlock();
    if ( unfinished && m_device->rules == Device::CallerKeepsOrder && !m_device->card.lost )
        m_device->Complain( "A queue was released before it had done its work" );
    m_thread.join();
}

void Queue::Submit( std::span<const std::shared_ptr<CommandList>> lists )
{
    const std::lock_guard lock( GetMachine().mutex );
    for ( const std::shared_ptr<CommandList>& list : lists )
    {
        ++list->submissions;
        m_items.push_back( { list, &list == &lists.back() } );
    }
    m_given += lists.size();
    GetMachine().changed.notify_all();
}

void Queue::Signal( std::shared_ptr<Fence> fence, std::uint64_t value )
{
    const std::lock_guard lock( GetMachine().mutex );
    m_items.push_back( { .fence = std::move( fence ), .value = value } );
    ++m_given;
    GetMachine().changed.notify_all();
}

bool Queue::MayGoOn() const
{
    const Machine& machine = GetMachine();
    if ( m_items.empty() )
        return false;
    if ( m_items.front().fence || m_kind == Copying || m_ending || m_device->card.lost ||
         machine.m_finishing > 0 || machine.m_allowed > 0 )
        return true;
    const auto isAwaited = []( const Item& item )
    { return item.fence && item.fence->m_wanted > item.fence->m_value; };
    return machine.m_pace == Pace::Free ||
           ( machine.m_pace == Pace::OnDemand && std::ranges::any_of( m_items, isAwaited ) );
}

void Queue::TakeOn( Lock& lock )
{
    Machine& machine = GetMachine();
    Running& running = m_running.emplace_back();
    const auto end =
        m_items.front().fence ? m_items.begin() + 1 : std::ranges::find( m_items, true, &Item::last ) + 1;
    running.items.assign( m_items.begin(), end );
    m_items.erase( m_items.begin(), end );
    if ( running.items.front().fence )
        return;
    if ( m_kind == Drawing && machine.m_allowed > 0 )
        --machine.m_allowed;
    const bool recording = machine.recordedWork != nullptr;
    lock.unlock();

    if ( !m_device->card.lost )
    {
        Access access( *m_device, m_kind == Copying );
        Vulkan::Stream& stream = Vulkan::GetStream();
        const std::uint64_t before = stream.CountCommands();
        for ( const Item& item : running.items )
            RunCommands( *item.list, access, recording ? &running.work : nullptr );
        if ( stream.CountCommands() != before )
        {
            running.batch = stream.GetNewest();
            stream.SubmitIfIdle();
        }
        running.calls = access.TakeCalls();
    }
    lock.lock();
}

void Queue::Complete( Lock& lock )
{
    Machine& machine = GetMachine();
    Running& running = m_running.front();
    lock.unlock();
    Vulkan::Stream& stream = Vulkan::GetStream();
    stream.Wait( running.batch );
    if ( !running.calls.empty() )
    {
        // It goes on with the next picture while this one is shown.
        const std::lock_guard streamLock( stream.mutex );
        stream.SubmitIfIdle();
    }
    for ( const auto& call : running.calls )
        call();
    for ( const Item& item : running.items )
        if ( item.list )
            --item.list->submissions;
    lock.lock();
    for ( const Item& item : running.items )
        if ( item.fence )
            item.fence->Write( item.value );
    m_done += running.items.size();
    if ( machine.recordedWork )
        std::ranges::move( running.work, std::back_inserter( *machine.recordedWork ) );
    m_running.pop_front();
    machine.changed.notify_all();
}

void Queue::Work()
{
    // While Vulkan works on one submission, the next ones are translated.
    constexpr std::size_t cMostRunning = 64;
    pthread_setname_np( pthread_self(), "cards" );
    Lock lock( GetMachine().mutex );
    for ( ;; )
    {
        GetMachine().changed.wait( lock, [this] { return m_ending || !m_running.empty() || MayGoOn(); } );
        if ( !m_running.empty() && ( !MayGoOn() || m_running.size() == cMostRunning ||
                                       Vulkan::GetStream().IsDone( m_running.front().batch ) ) )
            Complete( lock );
        else if ( !m_items.empty() )
            TakeOn( lock );
        else
            return;
    }
}

} // namespace Gpu
