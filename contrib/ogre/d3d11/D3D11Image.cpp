#include <contrib/ogre/d3d11/D3D11Image.h>

namespace Ogre
{

namespace
{

struct Kind
{
    TextureType type;
    bool multisampled;
    D3D_SRV_DIMENSION readAs;
    D3D_SRV_DIMENSION writtenAs; ///< the views that write have the same numbers
    const char* name;
};

constexpr Kind cKinds[] = {
    { TEX_TYPE_1D, false, D3D_SRV_DIMENSION_TEXTURE1D, D3D_SRV_DIMENSION_TEXTURE1D, "1D texture" },
    { TEX_TYPE_2D, false, D3D_SRV_DIMENSION_TEXTURE2D, D3D_SRV_DIMENSION_TEXTURE2D, "2D texture" },
    { TEX_TYPE_2D, true, D3D_SRV_DIMENSION_TEXTURE2DMS, D3D_SRV_DIMENSION_TEXTURE2DMS, "2D texture" },
    { TEX_TYPE_3D, false, D3D_SRV_DIMENSION_TEXTURE3D, D3D_SRV_DIMENSION_TEXTURE3D, "3D texture" },
    { TEX_TYPE_CUBE_MAP, false, D3D_SRV_DIMENSION_TEXTURECUBE, D3D_SRV_DIMENSION_TEXTURE2DARRAY,
        "cube map texture" },
    { TEX_TYPE_2D_ARRAY, false, D3D_SRV_DIMENSION_TEXTURE2DARRAY, D3D_SRV_DIMENSION_TEXTURE2DARRAY,
        "2D texture array" },
    { TEX_TYPE_2D_ARRAY, true, D3D_SRV_DIMENSION_TEXTURE2DMSARRAY, D3D_SRV_DIMENSION_TEXTURE2DMSARRAY,
        "2D texture array" },
};

Kind findKind( const Vorl::TextureLayout& layout )
{
    for ( const Kind& kind : cKinds )
        if ( kind.type == layout.type && kind.multisampled == ( layout.sampleCount > 1 ) )
            return kind;
    return { layout.type, false, D3D_SRV_DIMENSION_UNKNOWN, D3D_SRV_DIMENSION_UNKNOWN, "texture" };
}

template<class Description>
Description describeWriting( const Vorl::TextureLayout& layout, std::uint32_t layer, std::uint32_t level )
{
    const D3D_SRV_DIMENSION dimension = findKind( layout ).writtenAs;
    Description view{ layout.format, decltype( view.ViewDimension )( dimension ) };
    if ( dimension == D3D_SRV_DIMENSION_TEXTURE1D )
        view.Texture1D = { level };
    else if ( dimension == D3D_SRV_DIMENSION_TEXTURE2D )
        view.Texture2D = { level };
    else if ( dimension == D3D_SRV_DIMENSION_TEXTURE2DARRAY )
        view.Texture2DArray = { level, layer, 1 };
    else if ( dimension == D3D_SRV_DIMENSION_TEXTURE2DMSARRAY )
        view.Texture2DMSArray = { layer, 1 };
    else if ( dimension == D3D_SRV_DIMENSION_TEXTURE3D )
        view.Texture3D = { level, layer, 1 };
    return view;
}

std::vector<D3D11_SUBRESOURCE_DATA> listSubresources( const Vorl::TextureLevels& pixels )
{
    std::vector<D3D11_SUBRESOURCE_DATA> data;
    for ( std::uint32_t layer = 0; layer < pixels.layers; ++layer )
        for ( std::uint32_t level = 0; level < pixels.levels; ++level )
        {
            const Vorl::TextureLevelSize size = pixels.GetLevel( level );
            data.push_back(
                { pixels.Get( layer, level ).data(), size.rowPitch, UINT( size.GetSlicePitch() ) } );
        }
    return data;
}

} // namespace

HRESULT D3D11Image::create( D3D11Device& device, const Vorl::TextureLevels* pixels )
{
    const auto make = [&]<class Description, class Texture>(
                          HRESULT ( ID3D11Device::*function )(
                              const Description*, const D3D11_SUBRESOURCE_DATA*, Texture** ),
                          Description description )
    {
        description.Usage = usage;
        description.BindFlags = bindFlags;
        description.CPUAccessFlags = usage == D3D11_USAGE_STAGING   ? D3D11_CPU_ACCESS_READ
                                     : usage == D3D11_USAGE_DYNAMIC ? D3D11_CPU_ACCESS_WRITE
                                                                    : 0;
        description.MiscFlags = ( generatesMips ? D3D11_RESOURCE_MISC_GENERATE_MIPS : 0 ) |
                                ( layout.type == TEX_TYPE_CUBE_MAP ? D3D11_RESOURCE_MISC_TEXTURECUBE : 0 );
        ComPtr<Texture> texture;
        const HRESULT result = ( device.getDevice()->*function )(
            &description, pixels ? listSubresources( *pixels ).data() : nullptr, &texture );
        resource = texture;
        return result;
    };
    if ( layout.type == TEX_TYPE_1D )
        return make(
            &ID3D11Device::CreateTexture1D, { layout.width, layout.levels, layout.layers, layout.format } );
    if ( layout.type == TEX_TYPE_3D )
        return make( &ID3D11Device::CreateTexture3D,
            { layout.width, layout.height, layout.depth, layout.levels, layout.format } );
    return make(
        &ID3D11Device::CreateTexture2D, { layout.width, layout.height, layout.levels, layout.layers,
                                            layout.format, { layout.sampleCount, layout.sampleQuality } } );
}

HRESULT D3D11Image::createShaderResourceView( D3D11Device& device, DXGI_FORMAT format )
{
    D3D11_SHADER_RESOURCE_VIEW_DESC view{ format, findKind( layout ).readAs };
    if ( view.ViewDimension == D3D_SRV_DIMENSION_TEXTURE2DARRAY )
        view.Texture2DArray = { 0, layout.levels, 0, layout.layers };
    else if ( view.ViewDimension == D3D_SRV_DIMENSION_TEXTURE2DMSARRAY )
        view.Texture2DMSArray = { 0, layout.layers };
    else
        view.Texture1D = view.Texture2D = view.Texture3D = view.TextureCube = { 0, layout.levels };
    return device.getDevice()->CreateShaderResourceView( resource.Get(), &view, &shaderResourceView );
}

D3D11TargetViews::D3D11TargetViews(
    D3D11Device& device, const D3D11Image& image, std::uint32_t layer, std::uint32_t level )
{
    const auto drawing = describeWriting<D3D11_RENDER_TARGET_VIEW_DESC>( image.layout, layer, level );
    device.check( device.getDevice()->CreateRenderTargetView( image.resource.Get(), &drawing, &renderTarget ),
        "Error creating Render Target View" + cErrorDescription );
    if ( !( image.bindFlags & D3D11_BIND_UNORDERED_ACCESS ) )
        return;
    const auto computing = describeWriting<D3D11_UNORDERED_ACCESS_VIEW_DESC>( image.layout, layer, level );
    device.check(
        device.getDevice()->CreateUnorderedAccessView( image.resource.Get(), &computing, &unorderedAccess ),
        "Error creating Unordered Access View" + cErrorDescription );
}

String getTypeName( TextureType type )
{
    return findKind( { type } ).name;
}

} // namespace Ogre
