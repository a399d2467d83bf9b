#include <platform/d3d12/CommandQueue.h>

#include <platform/d3d12/CommandList.h>
#include <platform/d3d12/Resources.h>

namespace D3D12
{

Fence::Fence( const Parent& parent, UINT64 value )
    : Child( parent )
    , gpu( std::make_shared<Gpu::Fence>( parent.gpu.card, value ) )
{
}

HRESULT Fence::SetEventOnCompletion( UINT64 value, HANDLE event )
{
    if ( const HRESULT failure = Gpu::GetMachine().TakeFailure( __func__ ) )
        return failure;
    if ( event )
        gpu->SetEventAt( value, event );
    else
        gpu->Wait( value );
    return S_OK;
}

HRESULT Fence::Signal( UINT64 value )
{
    gpu->Signal( value );
    return S_OK;
}

CommandQueue::CommandQueue( const Parent& parent, const D3D12_COMMAND_QUEUE_DESC& description )
    : RefusingCommandQueue( parent )
    , m_description( description )
    , m_queue( parent.gpu.shared_from_this(),
          description.Type == D3D12_COMMAND_LIST_TYPE_COPY ? Gpu::Queue::Copying : Gpu::Queue::Drawing )
{
}

HRESULT CommandQueue::QueryInterface( REFIID iid, void** object )
{
    if ( iid != __uuidof( Dxgi::IPresenter ) || m_description.Type != D3D12_COMMAND_LIST_TYPE_DIRECT )
        return RefusingCommandQueue::QueryInterface( iid, object );
    AddRef();
    *object = static_cast<Dxgi::IPresenter*>( this );
    return S_OK;
}

void CommandQueue::ExecuteCommandLists( UINT count, ID3D12CommandList* const* lists )
{
    const std::lock_guard lock( m_submissionMutex );
    m_submission.clear();
    for ( ID3D12CommandList* list : std::span( lists, count ) )
    {
        m_submission.push_back( static_cast<CommandList*>( list )->GetClosedList() );
        if ( !m_submission.back() || list->GetType() != m_description.Type )
            return m_parent.gpu.Complain( "ExecuteCommandLists: a list is open, or not of the queue's type" );
    }
    m_queue.Submit( m_submission );
}

HRESULT CommandQueue::Signal( ID3D12Fence* fence, UINT64 value )
{
    if ( const HRESULT failure = m_parent.gpu.Enter( __func__ ) )
        return failure;
    m_queue.Signal( static_cast<Fence*>( fence )->gpu, value );
    return S_OK;
}

ComPtr<IUnknown> CommandQueue::WrapBackBuffer( std::shared_ptr<Gpu::Resource> buffer, DXGI_USAGE )
{
    const Gpu::ResourceDesc& size = buffer->description;
    const D3D12_RESOURCE_DESC description{ D3D12_RESOURCE_DIMENSION_TEXTURE2D, 0, size.width, size.height, 1,
        1, size.format, { 1, 0 }, D3D12_TEXTURE_LAYOUT_UNKNOWN, D3D12_RESOURCE_FLAG_ALLOW_RENDER_TARGET };
    return Com::Make<Resource>( m_parent, std::move( buffer ), description );
}

} // namespace D3D12
