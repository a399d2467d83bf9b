#include <contrib/ogre/render/PipelineStateDesc.h>

#include <bit>

#include <contrib/ogre/render/HashCombine.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Ogre
{

std::uint64_t BlendStateDesc::getHash() const
{
    return hashCombine( 0, sourceFactor, destFactor, operation, separateAlpha, sourceFactorAlpha,
        destFactorAlpha, alphaOperation, writeRed, writeGreen, writeBlue, writeAlpha );
}

std::uint64_t RasterizerStateDesc::getHash() const
{
    return hashCombine( 0, polygonMode, cullingMode, depthBiasConstant, depthBiasSlopeScale );
}

std::uint64_t DepthStencilStateDesc::getHash() const
{
    return hashCombine( 0, depthCheck, depthWrite, depthFunction, stencil, twoSided, stencilMask,
        stencilFunction, stencilFail, stencilPass, stencilDepthFail );
}

std::uint64_t SamplerDesc::getHash() const
{
    return hashCombine( 0, minFilter, magFilter, mipFilter, maxAnisotropy, borderColour.r, borderColour.g,
        borderColour.b, borderColour.a, compareFunction, addressU, addressV, addressW );
}

PipelineStateDesc::PipelineStateDesc( const BlendStateDesc& blend, const RasterizerStateDesc& rasterizer,
    const DepthStencilStateDesc& depthStencil, std::vector<SamplerDesc> samplers )
    : m_blendState( blend )
    , m_rasterizerState( rasterizer )
    , m_depthStencilState( depthStencil )
    , m_samplers( std::move( samplers ) )
    , m_stateHash( hashCombine( 0, blend.getHash(), rasterizer.getHash(), depthStencil.getHash() ) )
{
    if ( m_samplers.size() > cMaxSamplers )
    {
        Vorl::Assert(
            Vorl::Message( "ERROR: A pipeline has ", cMaxSamplers, " samplers, not ", m_samplers.size() ) );
        m_samplers.resize( cMaxSamplers );
    }
    for ( const SamplerDesc& sampler : m_samplers )
        m_samplerHash = hashCombine( m_samplerHash, sampler.getHash() );
}

PipelineStateDesc PipelineStateDesc::withComparisons( std::uint32_t units ) const
{
    std::vector<SamplerDesc> samplers = m_samplers;
    samplers.resize( std::max<std::size_t>( samplers.size(), std::bit_width( units ) ) );
    for ( std::size_t unit = 0; unit < samplers.size(); ++unit )
        if ( units >> unit & 1 && samplers[unit].compareFunction == CMPF_ALWAYS_FAIL )
            samplers[unit].compareFunction = CMPF_LESS_EQUAL;
    PipelineStateDesc desc( m_blendState, m_rasterizerState, m_depthStencilState, std::move( samplers ) );
    desc.vertexProgram = vertexProgram;
    desc.geometryProgram = geometryProgram;
    desc.fragmentProgram = fragmentProgram;
    return desc;
}

} // namespace Ogre
