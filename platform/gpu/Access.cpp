#include <platform/gpu/Access.h>

#include <algorithm>
#include <sstream>

#include <platform/gpu/vulkan/Memory.h>

namespace Gpu
{
namespace
{

constexpr std::uint32_t cWriting = RenderTarget | UnorderedAccess | DepthWrite | CopyDestination;
/// What textures can be used for without a barrier while they are in the common state.
constexpr std::uint32_t cPromotable =
    NonPixelShaderResource | PixelShaderResource | CopySource | CopyDestination;

bool KeepsItsState( const Resource& resource )
{
    return resource.description.heap != Heap::Card || resource.state == AccelerationStructure;
}

std::string Hex( std::uint64_t value )
{
    return ( std::ostringstream() << "0x" << std::hex << value ).str();
}

std::string Quote( const Resource& resource )
{
    return '\'' + resource.name + '\'';
}

} // namespace

Access::Access( Device& device, bool onCopyQueue )
    : m_device( device )
    , m_lock( device.m_mutex )
    , m_onCopyQueue( onCopyQueue )
{
}

Access::~Access()
{
    for ( Resource* resource : m_changed )
    {
        if ( resource->IsBuffer() || m_onCopyQueue ||
             ( resource->promoted && !( resource->state & cWriting ) ) )
            resource->state = Common;
        resource->promoted = false;
    }
}

Resource* Access::Find( ResourceId id, std::string_view purpose )
{
    const auto found = m_device.m_resources.find( id );
    if ( found != m_device.m_resources.end() )
        return found->second;
    Complain( purpose, "a resource was freed while in use" );
    return nullptr;
}

Resource* Access::FindAt( Address address, std::uint64_t size, std::string_view purpose )
{
    auto found = m_device.m_buffers.upper_bound( address );
    Resource* buffer = found == m_device.m_buffers.begin() ? nullptr : ( --found )->second;
    if ( !buffer || address - buffer->GetAddress() >= buffer->GetSize() )
        Complain( purpose, address ? "there is no buffer at its address; it may have been freed while in use"
                                   : "nothing is bound" );
    else if ( size > buffer->GetSize() - ( address - buffer->GetAddress() ) )
        Complain( purpose, "it reaches beyond the end of " + Quote( *buffer ) );
    else
        return buffer;
    return nullptr;
}

std::shared_ptr<const Pipeline> Access::FindPipeline( PipelineId id )
{
    const auto found = m_device.m_pipelines.find( id );
    if ( found != m_device.m_pipelines.end() )
        return found->second;
    Complain( "pipeline", "it was freed while in use" );
    return nullptr;
}

Resource* Access::Use( Resource* resource, std::uint32_t state, std::string_view purpose )
{
    if ( !resource || !IsStrict() )
        return resource;
    if ( !resource->resident )
        Complain( purpose, Quote( *resource ) + " is evicted" );
    if ( state == Common ? resource->state == Common : ( resource->state & state ) == state )
        return resource;

    const bool fromCommon =
        resource->state == Common || ( resource->promoted && !( ( resource->state | state ) & cWriting ) );
    if ( fromCommon && state != Common && state != AccelerationStructure &&
         ( resource->IsBuffer() || !( state & ~cPromotable ) ) )
    {
        resource->state |= state;
        resource->promoted = true;
        m_changed.push_back( resource );
    }
    else
        Complain( purpose,
            Quote( *resource ) + " is in state " + Hex( resource->state ) + " instead of " + Hex( state ) );
    return resource;
}

std::byte* Access::UseBytes(
    Address address, std::uint64_t size, std::uint32_t state, std::string_view purpose )
{
    const Resource* buffer = Use( FindAt( address, size, purpose ), state, purpose );
    if ( !buffer )
        return nullptr;
    const Vulkan::Used& used = buffer->contents.memory->used;
    Vulkan::GetStream().Wait( state & cWriting ? std::max( used.lastRead, used.lastWrite ) : used.lastWrite );
    return buffer->GetBytesAt( address );
}

const std::byte* Access::ReadBytes( const Resource& buffer, Address address )
{
    Vulkan::GetStream().Wait( buffer.contents.memory->used.lastWrite );
    return buffer.GetBytesAt( address );
}

void Access::Transition( ResourceId id, std::uint32_t before, std::uint32_t after )
{
    Resource* resource = Find( id, "barrier" );
    if ( !resource )
        return;
    if ( KeepsItsState( *resource ) )
        return Complain( "barrier", Quote( *resource ) + " cannot change its state" );
    if ( before == after )
        Complain( "barrier", "it leaves " + Quote( *resource ) + " in the state that it had" );
    if ( after & cWriting && after & ( after - 1 ) )
        Complain( "barrier", "a state for writing combines with no other: " + Hex( after ) );
    if ( before != resource->state && !( resource->promoted && before == Common ) )
        Complain( "barrier",
            Quote( *resource ) + " is in state " + Hex( resource->state ) + " instead of " + Hex( before ) );
    resource->state = after;
    resource->promoted = false;
    m_changed.push_back( resource );
}

void Access::CallUnlocked( const std::function<void()>& function )
{
    if ( !m_onCopyQueue )
        return function();
    std::vector<ResourceId> changed;
    std::ranges::transform( m_changed, std::back_inserter( changed ), &Resource::id );
    m_streamLock.unlock();
    m_lock.unlock();
    function();
    m_lock.lock();
    m_streamLock.lock();
    m_changed.clear();
    for ( const ResourceId id : changed )
        if ( const auto found = m_device.m_resources.find( id ); found != m_device.m_resources.end() )
            m_changed.push_back( found->second );
}

void Access::Complain( std::string_view purpose, const std::string& text )
{
    m_device.Complain( std::string( purpose ) + ": " + text );
}

} // namespace Gpu
