#include <contrib/ogre/d3d12/D3D12Recording.h>

#include <contrib/ogre/d3d12/D3D12AccelerationStructure.h>
#include <platform/com/WideText.h>
#include <vorl/perf/ProfilerScope.h>

namespace Ogre
{

D3D12Recording::D3D12Recording(
    ID3D12Device& device, D3D12CommandQueue& queue, const D3D12DescriptorHeaps& heaps, std::string_view name )
    : m_device( device )
    , m_queue( queue )
    , m_samplerHeap( heaps.getSamplerHeap() )
    , m_descriptorIncrement( heaps.getIncrementSize( D3D12_DESCRIPTOR_HEAP_TYPE_CBV_SRV_UAV ) )
{
    for ( Frame& frame : m_frames )
    {
        checkHResult( device.CreateCommandAllocator(
            D3D12_COMMAND_LIST_TYPE_DIRECT, IID_PPV_ARGS( &frame.allocator ) ) );
        for ( ID3D12GraphicsCommandList** list : { frame.list.GetAddressOf(), frame.prelude.GetAddressOf() } )
        {
            checkHResult( device.CreateCommandList(
                0, D3D12_COMMAND_LIST_TYPE_DIRECT, frame.allocator.Get(), nullptr, IID_PPV_ARGS( list ) ) );
            checkHResult( ( *list )->Close() );
            ( *list )->SetName( Com::ToWide( name ).c_str() );
        }
        addHeap( frame );
    }
    m_list = m_frames[0].list.Get();
}

D3D12Recording::~D3D12Recording()
{
    drop();
    wait();
}

void D3D12Recording::begin()
{
    const Vorl::ProfilerScope zone( "ResetFrame" );
    Frame& frame = m_frames[m_frameIndex];
    if ( m_open )
        close();
    drop();
    m_queue.waitForFence( frame.fenceValue );
    checkHResult( frame.allocator->Reset() );
    checkHResult( frame.list->Reset( frame.allocator.Get(), nullptr ) );
    m_list = frame.list.Get();
    m_open = true;
    useHeap( 0 );
}

void D3D12Recording::noteBuild( D3D12AccelerationStructure& structure )
{
    m_builds.push_back( structure.weak_from_this() );
}

void D3D12Recording::drop()
{
    for ( const auto& build : m_builds )
        if ( const auto structure = build.lock() )
            structure->forgetBuild();
    m_builds.clear();
    m_states.clear();
}

void D3D12Recording::addHeap( Frame& frame )
{
    constexpr D3D12_DESCRIPTOR_HEAP_DESC cDescription{
        D3D12_DESCRIPTOR_HEAP_TYPE_CBV_SRV_UAV, cHeapSize, D3D12_DESCRIPTOR_HEAP_FLAG_SHADER_VISIBLE };
    ComPtr<ID3D12DescriptorHeap> heap;
    checkHResult( m_device.CreateDescriptorHeap( &cDescription, IID_PPV_ARGS( &heap ) ) );
    frame.heaps.push_back( std::move( heap ) );
}

void D3D12Recording::useHeap( std::size_t index )
{
    Frame& frame = m_frames[m_frameIndex];
    if ( index == frame.heaps.size() )
        addHeap( frame );
    ID3D12DescriptorHeap* const heaps[] = { frame.heaps[index].Get(), m_samplerHeap };
    m_list->SetDescriptorHeaps( UINT( std::size( heaps ) ), heaps );
    m_heapIndex = index;
    m_heapStart = {
        heaps[0]->GetCPUDescriptorHandleForHeapStart(), heaps[0]->GetGPUDescriptorHandleForHeapStart() };
    m_descriptorCount = 0;
}

D3D12_GPU_DESCRIPTOR_HANDLE D3D12Recording::allocateDescriptorTable(
    std::span<const D3D12_CPU_DESCRIPTOR_HANDLE> descriptors )
{
    const auto count = UINT( descriptors.size() );
    const SIZE_T offset = SIZE_T( m_descriptorCount ) * m_descriptorIncrement;
    const D3D12_CPU_DESCRIPTOR_HANDLE table{ m_heapStart.cpu.ptr + offset };
    m_descriptorCount += count;
    m_device.CopyDescriptors(
        1, &table, &count, count, descriptors.data(), nullptr, D3D12_DESCRIPTOR_HEAP_TYPE_CBV_SRV_UAV );
    return { m_heapStart.gpu.ptr + offset };
}

void D3D12Recording::close()
{
    flushBarriers();
    m_open = false;
    checkHResult( m_list->Close() );
}

void D3D12Recording::addTo( Vorl::Vector<ID3D12CommandList*>& submission )
{
    const Frame& frame = m_frames[m_frameIndex];
    m_preludeBarriers.clear();
    m_states.takeOverStates( m_preludeBarriers );
    if ( !m_preludeBarriers.empty() )
    {
        checkHResult( frame.prelude->Reset( frame.allocator.Get(), nullptr ) );
        frame.prelude->ResourceBarrier( UINT( m_preludeBarriers.size() ), m_preludeBarriers.data() );
        checkHResult( frame.prelude->Close() );
        submission.push_back( frame.prelude.Get() );
    }
    submission.push_back( m_list );
}

void D3D12Recording::finishSubmission( UINT64 fenceValue )
{
    for ( const D3D12StateTracker::Entry& entry : m_states.getEntries() )
    {
        entry.resource->lastFenceValue = fenceValue;
        if ( entry.resource->getKind() == D3D12Resource::Kind::Buffer )
            entry.resource->state = D3D12_RESOURCE_STATE_COMMON;
    }
    m_states.clear();
    m_builds.clear();
    m_lastFenceValue = m_frames[m_frameIndex].fenceValue = fenceValue;
    m_frameIndex ^= 1;
}

} // namespace Ogre
