#include <contrib/ogre/d3d12/D3D12Resource.h>

#include <contrib/ogre/d3d12/D3D12Gpu.h>

namespace Ogre
{

D3D12Resource::D3D12Resource(
    D3D12Gpu* gpu, ComPtr<ID3D12Resource> resource, Kind kind, D3D12_RESOURCE_STATES state )
    : state( state )
    , m_gpu( gpu )
    , m_resource( std::move( resource ) )
    , m_kind( kind )
{
    if ( m_resource && ( kind == Kind::Buffer || kind == Kind::Fixed ) )
        m_address = m_resource->GetGPUVirtualAddress();
}

D3D12Resource::~D3D12Resource()
{
    if ( m_gpu )
        m_gpu->releaseDeferred( m_resource );
    empty();
}

D3D12_CPU_DESCRIPTOR_HANDLE D3D12Resource::allocateView( D3D12_DESCRIPTOR_HEAP_TYPE type )
{
    m_views.push_back( { type, m_gpu->getDescriptorHeaps().allocateDescriptor( type ) } );
    return m_views.back().handle;
}

void D3D12Resource::empty()
{
    if ( !m_gpu )
        return;
    m_gpu->forget( *this );
    for ( const View& view : m_views )
        m_gpu->getDescriptorHeaps().freeDescriptor( view.type, view.handle );
    m_views.clear();
    m_resource.Reset();
    m_address = 0;
    m_gpu = nullptr;
}

} // namespace Ogre
