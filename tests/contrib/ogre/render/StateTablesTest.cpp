#include <gtest/gtest.h>

#include <platform/d3d12/D3D12.h>

#include <contrib/ogre/render/HashCombine.h>
#include <contrib/ogre/render/RenderBackend.h>
#include <contrib/ogre/render/StateTables.h>

#include <OgreMatrix4.h>

using namespace Ogre;

// The numbers are checked against those of the packaged headers.

TEST( StateTables, BlendingTakesAlphaFromTheColourUnlessItIsSeparate )
{
    BlendStateDesc state{ SBF_SOURCE_COLOUR, SBF_ONE_MINUS_DEST_COLOUR, SBO_REVERSE_SUBTRACT };
    state.writeGreen = false;
    auto target = describeBlend<D3D12_BLEND_DESC>( state ).RenderTarget[0];
    EXPECT_TRUE( target.BlendEnable );
    EXPECT_EQ( std::tuple( target.SrcBlend, target.DestBlend, target.SrcBlendAlpha, target.DestBlendAlpha,
                   target.BlendOpAlpha ),
        std::tuple( D3D12_BLEND_SRC_COLOR, D3D12_BLEND_INV_DEST_COLOR, D3D12_BLEND_SRC_ALPHA,
            D3D12_BLEND_INV_DEST_ALPHA, D3D12_BLEND_OP_REV_SUBTRACT ) );
    EXPECT_EQ( target.RenderTargetWriteMask, 0xD );

    state.separateAlpha = true;
    state.alphaOperation = SBO_MAX;
    target = describeBlend<D3D12_BLEND_DESC>( state ).RenderTarget[0];
    EXPECT_EQ( std::tuple( target.SrcBlendAlpha, target.DestBlendAlpha, target.BlendOpAlpha ),
        std::tuple( D3D12_BLEND_ONE, D3D12_BLEND_ZERO, D3D12_BLEND_OP_MAX ) );
    EXPECT_FALSE( describeBlend<D3D12_BLEND_DESC>( { .separateAlpha = true, .destFactorAlpha = SBF_ONE } )
                      .RenderTarget[0]
                      .BlendEnable );
}

TEST( StateTables, TheStencilIsWrittenUnlessAllThreeOperationsKeep )
{
    DepthStencilStateDesc state{ .stencil = true, .stencilMask = 0x0F, .stencilFunction = CMPF_NOT_EQUAL };
    EXPECT_EQ( describeDepthStencil<D3D12_DEPTH_STENCIL_DESC>( state ).StencilWriteMask, 0 );
    state.stencilDepthFail = StencilAction::IncrementWrap;
    const auto description = describeDepthStencil<D3D12_DEPTH_STENCIL_DESC>( state );
    EXPECT_EQ( description.StencilWriteMask, 0x0F );
    EXPECT_EQ( description.DepthFunc, D3D12_COMPARISON_FUNC_LESS_EQUAL );
    EXPECT_EQ( description.FrontFace.StencilDepthFailOp, D3D12_STENCIL_OP_INCR );
    EXPECT_EQ( description.FrontFace.StencilFunc, D3D12_COMPARISON_FUNC_NOT_EQUAL );
    EXPECT_EQ( description.BackFace.StencilFunc, D3D12_COMPARISON_FUNC_NEVER );

    state.stencil = false;
    EXPECT_EQ( describeDepthStencil<D3D12_DEPTH_STENCIL_DESC>( state ).BackFace.StencilFunc,
        D3D12_COMPARISON_FUNC_ALWAYS );
}

TEST( StateTables, RasterizersAndSamplers )
{
    const auto rasterizer =
        describeRasterizer<D3D12_RASTERIZER_DESC>( { PM_WIREFRAME, CULL_ANTICLOCKWISE, -2.7f } );
    EXPECT_EQ( std::tuple( rasterizer.FillMode, rasterizer.CullMode, rasterizer.DepthBias ),
        std::tuple( D3D12_FILL_MODE_WIREFRAME, D3D12_CULL_MODE_FRONT, -2 ) );

    SamplerDesc sampler{
        .minFilter = FO_LINEAR, .magFilter = FO_NONE, .mipFilter = FO_LINEAR, .addressV = TAM_BORDER };
    EXPECT_EQ(
        describeSampler<D3D12_SAMPLER_DESC>( sampler ).Filter, D3D12_FILTER_MIN_LINEAR_MAG_POINT_MIP_LINEAR );
    EXPECT_EQ( describeSampler<D3D12_SAMPLER_DESC>( sampler ).AddressV, D3D12_TEXTURE_ADDRESS_MODE_BORDER );
    for ( const auto& [wanted, given] : { std::pair( 0u, 1u ), { 4, 4 }, { 64, 16 } } )
    {
        sampler.maxAnisotropy = wanted;
        EXPECT_EQ( describeSampler<D3D12_SAMPLER_DESC>( sampler ).MaxAnisotropy, given );
    }
    sampler.mipFilter = FO_ANISOTROPIC;
    sampler.compareFunction = CMPF_LESS;
    EXPECT_EQ( describeSampler<D3D12_SAMPLER_DESC>( sampler ).Filter, D3D12_FILTER_COMPARISON_ANISOTROPIC );
}

TEST( HashCombine, GivesTheKnownKeysAndOneForBothZeros )
{
    EXPECT_EQ( hashCombine( 0, 0, 0, 0, 0, 0, 0, 0, 0 ), 0x25165D0BE10CB9E0u );
    EXPECT_EQ( hashCombine( 0, 0x7808E88Au, 0 ), 0x5F427BC592B8A490u );
    EXPECT_EQ( hashCombine( 7, -0.0f ), hashCombine( 7, 0.0f ) );
}

TEST( RenderContextStatistics, CountWholePrimitives )
{
    VertexDeclaration declaration;
    VertexBufferBinding binding;
    VertexData vertices( &declaration, &binding );
    const std::tuple<DrawOperation::Type, std::size_t, std::uint64_t> cases[] = {
        { RenderOperation::OT_TRIANGLE_STRIP, 4, 6 }, { RenderOperation::OT_TRIANGLE_STRIP, 1, 0 },
        { RenderOperation::OT_LINE_STRIP, 0, 0 }, { RenderOperation::OT_LINE_LIST, 5, 6 },
        { RenderOperation::OT_TRIANGLE_FAN, 5, 0 } };
    for ( const auto& [type, count, primitives] : cases )
    {
        vertices.vertexCount = count;
        RenderContextStatistics statistics;
        statistics.add( { &vertices, nullptr, 3, type } );
        EXPECT_EQ( statistics.primitives, primitives );
        EXPECT_EQ( statistics.vertices, 3 * count );
    }
}

TEST( RenderBackend, ProjectsToDepthsFromZeroToOne )
{
    Matrix4 converted;
    RenderBackend::convertProjectionMatrix( Matrix4::IDENTITY, converted, true );
    EXPECT_EQ( converted, Matrix4( 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0.5, 0.5, 0, 0, 0, 1 ) );
    RenderBackend::convertProjectionMatrix( Matrix4::IDENTITY, converted, false );
    EXPECT_EQ( converted[2][2], -0.5f );
}
