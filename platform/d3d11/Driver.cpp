#include <platform/d3d11/Driver.h>

#include <algorithm>

namespace D3D11
{
namespace
{

constexpr std::uint64_t cMaxPendingValues = 256;
constexpr std::size_t cMaxSpareLists = 64;

} // namespace

Driver::Driver( Gpu::Card& card )
    : gpu( std::make_shared<Gpu::Device>( card, Gpu::Device::DriverKeepsOrder ) )
    , queue( gpu, Gpu::Queue::Drawing )
    , m_fence( std::make_shared<Gpu::Fence>( card, 0 ) )
{
}

Driver::~Driver()
{
    Wait( Mark() );
}

std::uint64_t Driver::Mark()
{
    const std::lock_guard lock( m_mutex );
    queue.Signal( m_fence, ++m_lastValue );
    return m_lastValue;
}

std::uint64_t Driver::Submit( const std::shared_ptr<Gpu::CommandList>& list )
{
    std::unique_lock lock( m_mutex );
    const std::uint64_t value = ++m_lastValue;
    queue.Submit( { &list, 1 } );
    queue.Signal( m_fence, value );
    lock.unlock();
    if ( value > cMaxPendingValues )
        Wait( value - cMaxPendingValues );
    Sweep();
    return value;
}

void Driver::Retire( std::shared_ptr<const void> object )
{
    const std::uint64_t value = Mark();
    {
        const std::lock_guard lock( m_mutex );
        m_retired.emplace_back( value, std::move( object ) );
    }
    Sweep();
}

void Driver::Sweep()
{
    const std::uint64_t done = m_fence->GetValue();
    const std::lock_guard lock( m_mutex );
    while ( !m_retired.empty() && m_retired.front().first <= done )
        m_retired.pop_front();
}

std::shared_ptr<Gpu::CommandList> Driver::TakeList()
{
    const std::lock_guard lock( m_mutex );
    const auto spare =
        std::ranges::find_if( m_spareLists, []( const auto& list ) { return list->submissions == 0; } );
    if ( spare == m_spareLists.end() )
        return std::make_shared<Gpu::CommandList>();
    std::shared_ptr<Gpu::CommandList> list = std::move( *spare );
    m_spareLists.erase( spare );
    list->Clear();
    return list;
}

void Driver::GiveBack( std::shared_ptr<Gpu::CommandList> list )
{
    const std::lock_guard lock( m_mutex );
    if ( m_spareLists.size() < cMaxSpareLists )
        m_spareLists.push_back( std::move( list ) );
}

Gpu::PipelineId Driver::FindPipeline( const PipelineParts& parts )
{
    const std::lock_guard lock( m_pipelineMutex );
    std::shared_ptr<const Gpu::PipelineId>& id = m_pipelines[parts];
    if ( !id )
    {
        Gpu::Pipeline pipeline;
        for ( const PipelinePart* part : parts.parts )
            if ( part )
                ( *part )( pipeline );
        id.reset( new Gpu::PipelineId( gpu->AddPipeline( std::move( pipeline ) ) ),
            [device = gpu]( const Gpu::PipelineId* gone )
            {
                device->RemovePipeline( *gone );
                delete gone;
            } );
    }
    return *id;
}

void Driver::ForgetPipelinesWith( const PipelinePart& part )
{
    const std::lock_guard lock( m_pipelineMutex );
    std::erase_if( m_pipelines,
        [&]( const auto& entry )
        {
            const bool hasIt = std::ranges::count( entry.first.parts, &part ) > 0;
            if ( hasIt )
                Retire( entry.second );
            return hasIt;
        } );
}

HRESULT Driver::Reject( const std::string& reason ) const
{
    gpu->Complain( reason );
    return E_INVALIDARG;
}

} // namespace D3D11
