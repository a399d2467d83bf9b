#include <platform/gpu/Device.h>

#include <utility>

#include <platform/com/Com.h>
#include <platform/gpu/Machine.h>

namespace Gpu
{
namespace
{

constexpr std::size_t cMaxMessages = 1024;

std::atomic<std::uint32_t> g_lastId = 0;

} // namespace

std::shared_ptr<Resource> Device::CreateResource( const ResourceDesc& description, std::uint32_t state )
{
    auto resource = std::make_unique<Resource>( ++g_lastId, description, state );
    if ( !resource->GetBytes() )
        return nullptr;
    const std::lock_guard lock( m_mutex );
    m_resources[resource->id] = resource.get();
    if ( resource->IsBuffer() )
        m_buffers[resource->GetAddress()] = resource.get();
    GetUsage( *resource ) += resource->GetSize();
    return { resource.release(), [self = shared_from_this()]( Resource* gone )
        {
            self->Forget( *gone );
            delete gone;
        } };
}

void Device::Forget( const Resource& resource )
{
    const std::lock_guard lock( m_mutex );
    m_resources.erase( resource.id );
    if ( resource.IsBuffer() )
        m_buffers.erase( resource.GetAddress() );
    if ( resource.resident )
        GetUsage( resource ) -= resource.GetSize();
}

std::atomic<std::uint64_t>& Device::GetUsage( const Resource& resource )
{
    return resource.description.heap == Heap::Card ? card.localUsage : card.nonLocalUsage;
}

void Device::SetName( Resource& resource, std::string name )
{
    const std::lock_guard lock( m_mutex );
    resource.name = std::move( name );
}

void Device::SetResident( Resource& resource, bool resident )
{
    const std::lock_guard lock( m_mutex );
    if ( std::exchange( resource.resident, resident ) == resident )
        return;
    GetUsage( resource ) += resident ? resource.GetSize() : -resource.GetSize();
    ++( resident ? card.restorations : card.evictions );
}

PipelineId Device::AddPipeline( Pipeline pipeline )
{
    const std::lock_guard lock( m_mutex );
    return m_pipelines.emplace( ++g_lastId, std::make_shared<const Pipeline>( std::move( pipeline ) ) )
        .first->first;
}

void Device::RemovePipeline( PipelineId id )
{
    const std::lock_guard lock( m_mutex );
    m_pipelines.erase( id );
}

std::int32_t Device::Enter( std::string_view function )
{
    return card.lost ? DXGI_ERROR_DEVICE_REMOVED : GetMachine().TakeFailure( function );
}

void Device::Complain( const std::string& text )
{
    GetMachine().Complain( text );
    const std::lock_guard lock( m_messageMutex );
    if ( m_messages.size() < cMaxMessages )
        m_messages.push_back( { text, std::this_thread::get_id() } );
}

std::vector<Device::Message> Device::GetMessages()
{
    const std::lock_guard lock( m_messageMutex );
    return m_messages;
}

void Device::ClearMessages( std::thread::id thread )
{
    const std::lock_guard lock( m_messageMutex );
    std::erase_if( m_messages, [thread]( const Message& message )
        { return thread == std::thread::id() || message.thread == thread; } );
}

} // namespace Gpu
