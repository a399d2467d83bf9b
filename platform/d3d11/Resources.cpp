#include <platform/d3d11/Resources.h>

#include <cstring>

namespace D3D11
{
namespace
{

constexpr UINT cWrittenByCard =
    D3D11_BIND_RENDER_TARGET | D3D11_BIND_DEPTH_STENCIL | D3D11_BIND_UNORDERED_ACCESS;
constexpr UINT cCubeFaces = 6;

template<class Description>
ViewInfo DescribeWriting( UINT bindFlag, const Description& description )
{
    ViewInfo view{ bindFlag, description.Format, D3D_SRV_DIMENSION( description.ViewDimension ) };
    const auto with = [&]( UINT level, UINT first, UINT count ) {
        return ViewInfo{ bindFlag, view.format, view.dimension, level, 1, first, count };
    };
    switch ( view.dimension )
    {
    case D3D_SRV_DIMENSION_BUFFER:
        return with( 0, description.Buffer.FirstElement, description.Buffer.NumElements );
    case D3D_SRV_DIMENSION_TEXTURE1D:
        return with( description.Texture1D.MipSlice, 0, 1 );
    case D3D_SRV_DIMENSION_TEXTURE2D:
        return with( description.Texture2D.MipSlice, 0, 1 );
    case D3D_SRV_DIMENSION_TEXTURE2DARRAY:
        return with( description.Texture2DArray.MipSlice, description.Texture2DArray.FirstArraySlice,
            description.Texture2DArray.ArraySize );
    case D3D_SRV_DIMENSION_TEXTURE2DMSARRAY:
        return with(
            0, description.Texture2DMSArray.FirstArraySlice, description.Texture2DMSArray.ArraySize );
    case D3D_SRV_DIMENSION_TEXTURE3D:
        return with(
            description.Texture3D.MipSlice, description.Texture3D.FirstWSlice, description.Texture3D.WSize );
    default:
        return view;
    }
}

Gpu::Shape GetShape( D3D_SRV_DIMENSION dimension )
{
    if ( dimension == D3D_SRV_DIMENSION_BUFFER )
        return Gpu::Shape::Buffer;
    if ( dimension == D3D_SRV_DIMENSION_TEXTURE1D )
        return Gpu::Shape::Texture1D;
    return dimension == D3D_SRV_DIMENSION_TEXTURE3D ? Gpu::Shape::Texture3D : Gpu::Shape::Texture2D;
}

} // namespace

const char* ResourceInfo::FindFault( bool hasData ) const
{
    if ( !shape.IsValid() || samples == 0 )
        return "no resource can have that size or format";
    const bool usageFits[] = { cpuAccess == 0, cpuAccess == 0 && hasData && !( bindFlags & cWrittenByCard ),
        cpuAccess == D3D11_CPU_ACCESS_WRITE && !( bindFlags & cWrittenByCard ),
        cpuAccess != 0 && bindFlags == 0 };
    if ( !usageFits[usage] )
        return "its usage does not suit its flags";
    if ( bindFlags & D3D11_BIND_CONSTANT_BUFFER && shape.width % 16 != 0 )
        return "constants come in multiples of 16 bytes";
    if ( miscFlags & D3D11_RESOURCE_MISC_BUFFER_STRUCTURED && ( stride == 0 || shape.width % stride != 0 ) )
        return "a structured buffer is made of whole elements";
    if ( bindFlags & D3D11_BIND_RENDER_TARGET && !Gpu::HasColours( shape.format ) )
        return "its format cannot be drawn into";
    if ( miscFlags & D3D11_RESOURCE_MISC_GENERATE_MIPS && !( bindFlags & D3D11_BIND_RENDER_TARGET ) )
        return "levels are generated only for what can be drawn into";
    if ( miscFlags & D3D11_RESOURCE_MISC_TEXTURECUBE && shape.slices % cCubeFaces != 0 )
        return "a cube has six faces";
    if ( samples > 1 && ( shape.levels > 1 || bindFlags & D3D11_BIND_UNORDERED_ACCESS ) )
        return "a multisampled texture has one level, and no unordered access";
    return nullptr;
}

void Fill( Gpu::Resource& resource, UINT subresource, const D3D11_SUBRESOURCE_DATA& data )
{
    const Gpu::Subresource& level = resource.subresources[subresource];
    for ( std::uint64_t slice = 0; slice < level.depth; ++slice )
        for ( std::uint64_t row = 0; row < level.rows; ++row )
            std::memcpy(
                resource.GetBytes() + level.offset + slice * level.GetSlicePitch() + row * level.rowPitch,
                static_cast<const std::byte*>( data.pSysMem ) + slice * data.SysMemSlicePitch +
                    row * data.SysMemPitch,
                level.rowBytes );
}

ViewInfo ViewInfo::Of( const D3D11_SHADER_RESOURCE_VIEW_DESC& description )
{
    ViewInfo view{ D3D11_BIND_SHADER_RESOURCE, description.Format, description.ViewDimension };
    const auto takeLevels = [&]( const auto& part )
    { std::tie( view.firstLevel, view.levels ) = std::pair( part.MostDetailedMip, part.MipLevels ); };
    const auto takeSlices = [&]( UINT first, UINT count )
    { std::tie( view.first, view.count ) = std::pair( first, count ); };
    switch ( view.dimension )
    {
    case D3D_SRV_DIMENSION_BUFFER:
        takeSlices( description.Buffer.FirstElement, description.Buffer.NumElements );
        break;
    case D3D_SRV_DIMENSION_TEXTURE1D:
        takeLevels( description.Texture1D );
        break;
    case D3D_SRV_DIMENSION_TEXTURE2D:
        takeLevels( description.Texture2D );
        break;
    case D3D_SRV_DIMENSION_TEXTURE3D:
        takeLevels( description.Texture3D );
        break;
    case D3D_SRV_DIMENSION_TEXTURECUBE:
        takeLevels( description.TextureCube );
        takeSlices( 0, cCubeFaces );
        break;
    case D3D_SRV_DIMENSION_TEXTURE2DARRAY:
        takeLevels( description.Texture2DArray );
        takeSlices( description.Texture2DArray.FirstArraySlice, description.Texture2DArray.ArraySize );
        break;
    case D3D_SRV_DIMENSION_TEXTURE2DMSARRAY:
        takeSlices( description.Texture2DMSArray.FirstArraySlice, description.Texture2DMSArray.ArraySize );
        break;
    default:
        break;
    }
    return view;
}

ViewInfo ViewInfo::Of( const D3D11_RENDER_TARGET_VIEW_DESC& description )
{
    return DescribeWriting( D3D11_BIND_RENDER_TARGET, description );
}

ViewInfo ViewInfo::Of( const D3D11_UNORDERED_ACCESS_VIEW_DESC& description )
{
    return DescribeWriting( D3D11_BIND_UNORDERED_ACCESS, description );
}

ViewInfo ViewInfo::Of( const D3D11_DEPTH_STENCIL_VIEW_DESC& description )
{
    return { .bindFlag = D3D11_BIND_DEPTH_STENCIL,
        .format = description.Format,
        .dimension = description.ViewDimension == D3D11_DSV_DIMENSION_TEXTURE2DMS
                         ? D3D_SRV_DIMENSION_TEXTURE2DMS
                         : D3D_SRV_DIMENSION_TEXTURE2D,
        .readOnly = ( description.Flags & D3D11_DSV_READ_ONLY_DEPTH ) != 0 };
}

const char* ViewInfo::FindFault( const ResourceInfo& resource ) const
{
    const Gpu::ResourceDesc& shape = resource.shape;
    const bool multisampled =
        dimension == D3D_SRV_DIMENSION_TEXTURE2DMS || dimension == D3D_SRV_DIMENSION_TEXTURE2DMSARRAY;
    if ( !( resource.bindFlags & bindFlag ) )
        return "the resource was not made to be bound so";
    if ( GetShape( dimension ) != shape.shape || multisampled != ( resource.samples > 1 ) ||
         ( dimension == D3D_SRV_DIMENSION_TEXTURECUBE &&
             !( resource.miscFlags & D3D11_RESOURCE_MISC_TEXTURECUBE ) ) )
        return "the resource is of another kind";
    if ( Gpu::GetBlock( format ).bytes != Gpu::GetBlock( shape.format ).bytes )
        return "the resource has another format";
    if ( levels == 0 || firstLevel >= shape.levels || levels > shape.levels - firstLevel )
        return "the resource does not have these levels";
    const std::uint64_t available = shape.shape == Gpu::Shape::Buffer
                                        ? shape.width / std::max( resource.stride, 1u )
                                        : shape.slices * Gpu::DescribeSubresource( shape, firstLevel ).depth;
    if ( count == 0 || std::uint64_t( first ) + count > available )
        return "the resource does not have these slices or elements";
    return nullptr;
}

Gpu::Descriptor ViewInfo::Describe( const Storage& resource ) const
{
    if ( resource.memory->IsBuffer() )
    {
        const UINT stride = resource.info.stride;
        return { .kind = Gpu::Descriptor::OfBuffer,
            .address = resource.memory->GetAddress() + std::uint64_t( first ) * stride,
            .view = Gpu::ViewKind::Buffer,
            .size = count * stride,
            .stride = stride };
    }
    return { .kind = Gpu::Descriptor::OfTexture,
        .readOnly = readOnly,
        .firstLevel = UINT8( firstLevel ),
        .levels = UINT8( levels ),
        .firstSlice = UINT16( first ),
        .slices = UINT16( count ),
        .format = format,
        .texture = resource.memory->id,
        .view = Gpu::ViewKind( dimension ) };
}

} // namespace D3D11
