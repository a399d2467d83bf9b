#include <platform/d3d12/Resources.h>

#include <algorithm>
#include <bit>

namespace D3D12
{
namespace
{

static_assert( UINT( D3D12_RESOURCE_STATE_PIXEL_SHADER_RESOURCE ) == Gpu::PixelShaderResource &&
               UINT( D3D12_RESOURCE_STATE_SHADING_RATE_SOURCE ) == Gpu::ShadingRateSource );

constexpr UINT cAll = ~0u;

/// The part of a texture that a view shows.
struct Part
{
    DXGI_FORMAT format = DXGI_FORMAT_UNKNOWN;
    UINT firstLevel = 0;
    UINT levels = 1;
    UINT firstSlice = 0;
    UINT slices = cAll;
    Gpu::ViewKind kind = Gpu::ViewKind::Unknown; ///< else that of the whole resource
};

Gpu::ViewKind GetWholeKind( const Gpu::ResourceDesc& resource )
{
    using enum Gpu::ViewKind;
    if ( resource.shape == Gpu::Shape::Texture3D )
        return Texture3D;
    const bool array = resource.slices > 1;
    return resource.shape == Gpu::Shape::Texture1D ? ( array ? Texture1DArray : Texture1D )
                                                   : ( array ? Texture2DArray : Texture2D );
}

Gpu::Descriptor DescribePart(
    Gpu::Device& device, ID3D12Resource* face, D3D12_RESOURCE_FLAGS needed, Part part )
{
    if ( !face )
        return { .kind = Gpu::Descriptor::Null };
    const Gpu::Resource& resource = Resource::Get( face );
    const Gpu::ResourceDesc& whole = resource.description;
    const UINT slices = whole.shape == Gpu::Shape::Texture3D
                            ? std::max( whole.depth >> std::min( part.firstLevel, 31u ), 1u )
                            : whole.slices;
    part.format = part.format == DXGI_FORMAT_UNKNOWN ? whole.format : part.format;
    part.levels = part.levels == cAll ? whole.levels - part.firstLevel : part.levels;
    part.slices = part.slices == cAll ? slices - part.firstSlice : part.slices;

    const bool fits = part.firstLevel < whole.levels && part.levels <= whole.levels - part.firstLevel &&
                      part.firstSlice < slices && part.slices <= slices - part.firstSlice &&
                      Gpu::GetBlock( part.format ).bytes == Gpu::GetBlock( whole.format ).bytes;
    const bool allowed =
        ( face->GetDesc().Flags & needed ) == needed && ( !needed || Gpu::HasColours( part.format ) );
    if ( resource.IsBuffer() || !fits || !allowed )
    {
        device.Complain( "A view does not suit its resource" );
        return {};
    }
    return { .kind = Gpu::Descriptor::OfTexture,
        .firstLevel = UINT8( part.firstLevel ),
        .levels = UINT8( part.levels ),
        .firstSlice = UINT16( part.firstSlice ),
        .slices = UINT16( part.slices ),
        .format = part.format,
        .texture = resource.id,
        .view = part.kind == Gpu::ViewKind::Unknown ? GetWholeKind( whole ) : part.kind };
}

/// Views for writing call their members alike.
template<class View>
Part GetWrittenPart( const View* view, decltype( View::ViewDimension ) array )
{
    if ( !view )
        return {};
    const auto kind =
        Gpu::ViewKind( int( view->ViewDimension ) - int( array ) + int( Gpu::ViewKind::Texture2DArray ) );
    if ( view->ViewDimension != array )
        return { view->Format, view->Texture2D.MipSlice, 1, 0, cAll, kind };
    return { view->Format, view->Texture2DArray.MipSlice, 1, view->Texture2DArray.FirstArraySlice,
        view->Texture2DArray.ArraySize, kind };
}

} // namespace

Gpu::ResourceDesc ToGpu( const D3D12_RESOURCE_DESC& description, Gpu::Heap heap )
{
    const auto shape = Gpu::Shape( description.Dimension - D3D12_RESOURCE_DIMENSION_BUFFER );
    Gpu::ResourceDesc result{ shape, heap, description.Format, description.Width, description.Height };
    ( shape == Gpu::Shape::Texture3D ? result.depth : result.slices ) = description.DepthOrArraySize;
    result.levels = description.MipLevels
                        ? description.MipLevels
                        : unsigned( std::bit_width( result.width | result.height | result.depth ) );
    return result;
}

HRESULT Resource::Create( const Parent& parent, D3D12_HEAP_TYPE heap, const D3D12_RESOURCE_DESC& description,
    D3D12_RESOURCE_STATES state, REFIID iid, void** resource )
{
    const Gpu::ResourceDesc wanted =
        ToGpu( description, heap == D3D12_HEAP_TYPE_UPLOAD     ? Gpu::Heap::Upload
                            : heap == D3D12_HEAP_TYPE_READBACK ? Gpu::Heap::Readback
                                                               : Gpu::Heap::Card );
    const bool buffer = wanted.shape == Gpu::Shape::Buffer;
    if ( !wanted.IsValid() )
        return Reject(
            parent.gpu, "CreateCommittedResource: no card has a resource of that size and format" );
    if ( wanted.heap != Gpu::Heap::Card &&
         ( !buffer || description.Flags ||
             state != ( wanted.heap == Gpu::Heap::Upload ? D3D12_RESOURCE_STATE_GENERIC_READ
                                                         : D3D12_RESOURCE_STATE_COPY_DEST ) ) )
        return Reject( parent.gpu,
            "CreateCommittedResource: upload and read-back heaps hold plain buffers in one state" );

    // Buffers on the card are in the common state whatever they are asked to be in.
    const bool decays = buffer && wanted.heap == Gpu::Heap::Card &&
                        state != D3D12_RESOURCE_STATE_RAYTRACING_ACCELERATION_STRUCTURE;
    auto made = parent.gpu.CreateResource( wanted, decays ? D3D12_RESOURCE_STATE_COMMON : state );
    if ( !made )
        return E_OUTOFMEMORY;
    D3D12_RESOURCE_DESC complete = description;
    complete.MipLevels = UINT16( wanted.levels );
    return Com::Create<Resource>( iid, resource, parent, std::move( made ), complete );
}

Resource::Resource(
    const Parent& parent, std::shared_ptr<Gpu::Resource> gpu, const D3D12_RESOURCE_DESC& description )
    : Child( parent )
    , m_gpu( std::move( gpu ) )
    , m_description( description )
{
}

HRESULT Resource::SetName( LPCWSTR name )
{
    m_parent.gpu.SetName( *m_gpu, Com::ToUtf8( name ) );
    return S_OK;
}

HRESULT Resource::Map( UINT, const D3D12_RANGE*, void** bytes )
{
    if ( const HRESULT failure = m_parent.gpu.Enter( __func__ ) )
        return failure;
    if ( m_gpu->description.heap == Gpu::Heap::Card )
        return Reject( m_parent.gpu, "Map: the card's own memory cannot be mapped" );
    *bytes = m_gpu->GetBytes();
    return S_OK;
}

HRESULT DescriptorHeap::Create(
    const Parent& parent, const D3D12_DESCRIPTOR_HEAP_DESC& description, REFIID iid, void** heap )
{
    if ( description.NumDescriptors == 0 )
        return Reject( parent.gpu, "CreateDescriptorHeap: it is empty" );
    auto memory = parent.gpu.CreateResource(
        { .heap = Gpu::Heap::Descriptors, .width = description.NumDescriptors * sizeof( Gpu::Descriptor ) } );
    return memory ? Com::Create<DescriptorHeap>( iid, heap, parent, std::move( memory ), description )
                  : E_OUTOFMEMORY;
}

DescriptorHeap::DescriptorHeap( const Parent& parent, std::shared_ptr<Gpu::Resource> memory,
    const D3D12_DESCRIPTOR_HEAP_DESC& description )
    : Child( parent )
    , m_memory( std::move( memory ) )
    , m_description( description )
{
}

D3D12_GPU_DESCRIPTOR_HANDLE DescriptorHeap::GetGPUDescriptorHandleForHeapStart()
{
    return { m_description.Flags & D3D12_DESCRIPTOR_HEAP_FLAG_SHADER_VISIBLE ? m_memory->GetAddress() : 0 };
}

Gpu::Descriptor Describe(
    Gpu::Device& device, ID3D12Resource* resource, const D3D12_SHADER_RESOURCE_VIEW_DESC* view )
{
    if ( view && view->ViewDimension == D3D12_SRV_DIMENSION_RAYTRACING_ACCELERATION_STRUCTURE )
        return Gpu::Descriptor::Buffer( view->RaytracingAccelerationStructure.Location );
    Part part{ .levels = cAll };
    if ( view ) // every kind begins with its levels
        part = { view->Format, view->Texture2D.MostDetailedMip, view->Texture2D.MipLevels, 0, cAll,
            Gpu::ViewKind( view->ViewDimension ) };
    if ( view && view->ViewDimension == D3D12_SRV_DIMENSION_TEXTURE2DARRAY )
    {
        part.firstSlice = view->Texture2DArray.FirstArraySlice;
        part.slices = view->Texture2DArray.ArraySize;
    }
    if ( view && view->ViewDimension == D3D12_SRV_DIMENSION_TEXTURECUBE )
        part.slices = 6;
    return DescribePart( device, resource, D3D12_RESOURCE_FLAG_NONE, part );
}

Gpu::Descriptor Describe(
    Gpu::Device& device, ID3D12Resource* resource, const D3D12_UNORDERED_ACCESS_VIEW_DESC* view )
{
    return DescribePart( device, resource, D3D12_RESOURCE_FLAG_ALLOW_UNORDERED_ACCESS,
        GetWrittenPart( view, D3D12_UAV_DIMENSION_TEXTURE2DARRAY ) );
}

Gpu::Descriptor Describe(
    Gpu::Device& device, ID3D12Resource* resource, const D3D12_RENDER_TARGET_VIEW_DESC* view )
{
    return DescribePart( device, resource, D3D12_RESOURCE_FLAG_ALLOW_RENDER_TARGET,
        GetWrittenPart( view, D3D12_RTV_DIMENSION_TEXTURE2DARRAY ) );
}

Gpu::Descriptor Describe(
    Gpu::Device& device, ID3D12Resource* resource, const D3D12_DEPTH_STENCIL_VIEW_DESC* view )
{
    Gpu::Descriptor descriptor = DescribePart( device, resource, D3D12_RESOURCE_FLAG_ALLOW_DEPTH_STENCIL,
        GetWrittenPart( view, D3D12_DSV_DIMENSION_TEXTURE2DARRAY ) );
    descriptor.readOnly = view && view->Flags & D3D12_DSV_FLAG_READ_ONLY_DEPTH;
    return descriptor;
}

Gpu::Descriptor Describe( const D3D12_SAMPLER_DESC& sampler )
{
    return Gpu::Descriptor::DescribeSampler( sampler );
}

} // namespace D3D12
