#pragma once

#include <algorithm>
#include <cfloat>

#include <platform/com/Com.h>

#include <contrib/ogre/render/DrawOperation.h>
#include <contrib/ogre/render/PipelineStateDesc.h>

#include <OgreHardwareIndexBuffer.h>
#include <OgreHardwareVertexBuffer.h>

/// The library's states in the terms of Direct3D. Both versions give them the same numbers, and their descriptions
/// the same members, so that one template fills either:
///
///     const auto blend = describeBlend<D3D12_BLEND_DESC>( desc.getBlendState() );
namespace Ogre
{

/// A number that becomes the enumerator of whichever version it is assigned to.
struct D3DValue
{
    template<class Enumeration>
    constexpr operator Enumeration() const
    {
        return Enumeration( value );
    }

    int value;
};

D3DValue getBlendFactor( SceneBlendFactor factor, bool forAlpha );
D3DValue getBlendOperation( SceneBlendOperation operation );
D3DValue getCompareFunction( CompareFunction function );
D3DValue getStencilOperation( StencilAction action );
D3DValue getTextureAddressMode( TextureAddressingMode mode );
D3DValue getFillMode( PolygonMode mode );
D3DValue getCullMode( CullingMode mode );
D3DValue getFilter( FilterOptions min, FilterOptions mag, FilterOptions mip, bool comparison );

/// What has no topology, such as a fan, is drawn as a list of triangles.
D3D_PRIMITIVE_TOPOLOGY getTopology( DrawOperation::Type type, bool adjacency );
DXGI_FORMAT getIndexFormat( HardwareIndexBuffer::IndexType type );
DXGI_FORMAT getVertexElementFormat( VertexElementType type );
/// Empty for what HLSL has no name for.
const char* getSemanticName( VertexElementSemantic semantic );

/// The first element that feeds a program's input of that semantic and index, or null.
const VertexElement* findVertexElement(
    const VertexDeclaration& declaration, std::string_view semantic, std::uint32_t index );

template<class Description>
Description describeBlend( const BlendStateDesc& state )
{
    Description description{};
    auto& target = description.RenderTarget[0];
    target.BlendEnable = state.sourceFactor != SBF_ONE || state.destFactor != SBF_ZERO;
    target.SrcBlend = getBlendFactor( state.sourceFactor, false );
    target.DestBlend = getBlendFactor( state.destFactor, false );
    target.BlendOp = getBlendOperation( state.operation );
    const bool separate = target.BlendEnable && state.separateAlpha;
    target.SrcBlendAlpha = getBlendFactor( separate ? state.sourceFactorAlpha : state.sourceFactor, true );
    target.DestBlendAlpha = getBlendFactor( separate ? state.destFactorAlpha : state.destFactor, true );
    target.BlendOpAlpha = getBlendOperation( separate ? state.alphaOperation : state.operation );
    target.RenderTargetWriteMask =
        std::uint8_t( state.writeRed | state.writeGreen << 1 | state.writeBlue << 2 | state.writeAlpha << 3 );
    return description;
}

template<class Description>
Description describeDepthStencil( const DepthStencilStateDesc& state )
{
    Description description{};
    description.DepthEnable = state.depthCheck;
    description.DepthWriteMask = D3DValue{ state.depthWrite };
    description.DepthFunc = getCompareFunction( state.depthFunction );

    const DepthStencilStateDesc used = state.stencil ? state : DepthStencilStateDesc{ .twoSided = true };
    using enum StencilAction;
    const bool onlyKeeps =
        used.stencilFail == Keep && used.stencilPass == Keep && used.stencilDepthFail == Keep;
    description.StencilEnable = state.stencil;
    description.StencilReadMask = used.stencilMask;
    description.StencilWriteMask = state.stencil && onlyKeeps ? 0 : used.stencilMask;
    description.FrontFace.StencilFunc = getCompareFunction( used.stencilFunction );
    description.FrontFace.StencilFailOp = getStencilOperation( used.stencilFail );
    description.FrontFace.StencilPassOp = getStencilOperation( used.stencilPass );
    description.FrontFace.StencilDepthFailOp = getStencilOperation( used.stencilDepthFail );
    description.BackFace = description.FrontFace;
    if ( !used.twoSided )
        description.BackFace.StencilFunc = getCompareFunction( CMPF_ALWAYS_FAIL );
    return description;
}

template<class Description>
Description describeRasterizer( const RasterizerStateDesc& state )
{
    Description description{};
    description.FillMode = getFillMode( state.polygonMode );
    description.CullMode = getCullMode( state.cullingMode );
    description.FrontCounterClockwise = true;
    description.DepthBias = int( state.depthBiasConstant );
    description.SlopeScaledDepthBias = state.depthBiasSlopeScale;
    return description;
}

template<class Description>
Description describeSampler( const SamplerDesc& sampler )
{
    Description description{};
    description.Filter = getFilter( sampler.minFilter, sampler.magFilter, sampler.mipFilter,
        sampler.compareFunction != CMPF_ALWAYS_FAIL );
    description.AddressU = getTextureAddressMode( sampler.addressU );
    description.AddressV = getTextureAddressMode( sampler.addressV );
    description.AddressW = getTextureAddressMode( sampler.addressW );
    description.MaxAnisotropy = std::clamp( sampler.maxAnisotropy, 1u, 16u );
    description.ComparisonFunc = getCompareFunction( sampler.compareFunction );
    std::copy_n( sampler.borderColour.ptr(), 4, description.BorderColor );
    description.MaxLOD = FLT_MAX;
    return description;
}

} // namespace Ogre
