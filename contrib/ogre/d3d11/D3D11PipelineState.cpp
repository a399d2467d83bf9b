#include <contrib/ogre/d3d11/D3D11PipelineState.h>

#include <set>

#include <contrib/ogre/render/HlslProgram.h>
#include <contrib/ogre/render/StateTables.h>

namespace Ogre
{

namespace
{

/// Nothing is kept when making it throws.
template<class Cache, class Make>
const auto& findOrMake( Cache& cache, std::uint64_t key, Make make )
{
    const auto found = cache.find( key );
    return ( found != cache.end() ? found : cache.emplace( key, make() ).first )->second;
}

} // namespace

template<class Description, class State>
ComPtr<State> D3D11StateCache::create( HRESULT ( ID3D11Device::*function )( const Description*, State** ),
    const Description& description, const String& kind ) const
{
    ComPtr<State> state;
    m_device.check( ( m_device.getDevice()->*function )( &description, &state ),
        "D3D11" + kind + "State Create" + kind + "State error. " );
    return state;
}

ID3D11BlendState* D3D11StateCache::get( const BlendStateDesc& state )
{
    const auto make = [&]
    { return create( &ID3D11Device::CreateBlendState, describeBlend<D3D11_BLEND_DESC>( state ), "Blend" ); };
    return findOrMake( m_blendStates, state.getHash(), make ).Get();
}

ID3D11RasterizerState* D3D11StateCache::get( const RasterizerStateDesc& state )
{
    const auto make = [&]
    {
        auto description = describeRasterizer<D3D11_RASTERIZER_DESC>( state );
        description.ScissorEnable = true;
        return create( &ID3D11Device::CreateRasterizerState, description, "Rasterizer" );
    };
    return findOrMake( m_rasterizerStates, state.getHash(), make ).Get();
}

ID3D11DepthStencilState* D3D11StateCache::get( const DepthStencilStateDesc& state )
{
    const auto make = [&]
    {
        return create( &ID3D11Device::CreateDepthStencilState,
            describeDepthStencil<D3D11_DEPTH_STENCIL_DESC>( state ), "DepthStencil" );
    };
    return findOrMake( m_depthStencilStates, state.getHash(), make ).Get();
}

const SamplerStateSet& D3D11StateCache::getSamplers( const PipelineStateDesc& desc )
{
    const auto makeSet = [&]
    {
        // Units beyond the description have plain ones, not those of the draw before.
        std::vector<SamplerDesc> samplers( desc.getSamplers().begin(), desc.getSamplers().end() );
        samplers.resize( PipelineStateDesc::cMaxSamplers );
        SamplerStateSet set;
        for ( const SamplerDesc& sampler : samplers )
        {
            const auto make = [&]
            {
                return create( &ID3D11Device::CreateSamplerState,
                    describeSampler<D3D11_SAMPLER_DESC>( sampler ), "Sampler" );
            };
            set.push_back( findOrMake( m_samplerStates, sampler.getHash(), make ).Get() );
        }
        return set;
    };
    return findOrMake( m_samplerSets, desc.getSamplerHash(), makeSet );
}

const InputLayoutEntry& D3D11StateCache::getInputLayout(
    std::uint64_t key, const HlslProgram& vertexProgram, const VertexDeclaration& declaration )
{
    return findOrMake( m_inputLayouts, key, [&] { return createInputLayout( vertexProgram, declaration ); } );
}

InputLayoutEntry D3D11StateCache::createInputLayout(
    const HlslProgram& vertexProgram, const VertexDeclaration& declaration ) const
{
    const String failure = "Unable to set D3D11 vertex declaration";
    const HlslCode& code = *vertexProgram.getCode();
    if ( code.inputs.size() > InputLayoutEntry::cMaxSlots )
        OGRE_EXCEPT( Exception::ERR_RENDERINGAPI_ERROR, "iNumElements <= OGRE_MAX_INPUT_SLOTS" );

    std::vector<D3D11_INPUT_ELEMENT_DESC> elements;
    std::set<std::uint16_t> slots;
    for ( const HlslCode::Parameter& input : code.inputs )
    {
        if ( input.generated )
            continue;
        const VertexElement* element = findVertexElement( declaration, input.semantic, input.index );
        if ( !element || element->getSource() >= InputLayoutEntry::cMaxSlots )
            OGRE_EXCEPT( Exception::ERR_RENDERINGAPI_ERROR,
                failure + "Bound shader name: " + vertexProgram.getName() + ", which reads " +
                    input.semantic + std::to_string( input.index ) );
        elements.push_back(
            { input.semantic.c_str(), input.index, getVertexElementFormat( element->getType() ),
                element->getSource(), UINT( element->getOffset() ) } );
        slots.insert( element->getSource() );
    }

    InputLayoutEntry entry{ nullptr, { slots.begin(), slots.end() } };
    if ( !elements.empty() )
        m_device.check( m_device.getDevice()->CreateInputLayout( elements.data(), UINT( elements.size() ),
                            code.bytes.data(), code.bytes.size(), &entry.layout ),
            failure + ' ' );
    return entry;
}

} // namespace Ogre
