#pragma once

#include <unordered_map>

#include <contrib/ogre/d3d11/D3D11Device.h>
#include <contrib/ogre/material/ProgramStage.h>
#include <contrib/ogre/render/HlslCode.h>
#include <contrib/ogre/render/PipelineStateDesc.h>

namespace Ogre
{

class HlslProgram;

/// The samplers of a pipeline, as the device takes them.
using SamplerStateSet = std::vector<ID3D11SamplerState*>;

struct InputLayoutEntry
{
    static constexpr std::size_t cMaxSlots = 8;

    ComPtr<ID3D11InputLayout> layout; ///< null for a program that reads no vertices
    std::vector<std::uint16_t> slots; ///< those that it reads, rising
};

/// The device's state objects, each once. They live as long as the cache, which serves one thread at a time.
class D3D11StateCache
{
public:
    explicit D3D11StateCache( D3D11Device& device )
        : m_device( device )
    {
    }

    ID3D11BlendState* get( const BlendStateDesc& state );
    ID3D11RasterizerState* get( const RasterizerStateDesc& state );
    ID3D11DepthStencilState* get( const DepthStencilStateDesc& state );
    const SamplerStateSet& getSamplers( const PipelineStateDesc& desc );
    const InputLayoutEntry& getInputLayout(
        std::uint64_t key, const HlslProgram& vertexProgram, const VertexDeclaration& declaration );

private:
    template<class Value>
    using Cache = std::unordered_map<std::uint64_t, Value>;

    template<class Description, class State>
    ComPtr<State> create( HRESULT ( ID3D11Device::*function )( const Description*, State** ),
        const Description& description, const String& kind ) const;

    InputLayoutEntry createInputLayout(
        const HlslProgram& vertexProgram, const VertexDeclaration& declaration ) const;

    D3D11Device& m_device;
    Cache<ComPtr<ID3D11BlendState>> m_blendStates;
    Cache<ComPtr<ID3D11RasterizerState>> m_rasterizerStates;
    Cache<ComPtr<ID3D11DepthStencilState>> m_depthStencilStates;
    Cache<ComPtr<ID3D11SamplerState>> m_samplerStates;
    Cache<SamplerStateSet> m_samplerSets;
    Cache<InputLayoutEntry> m_inputLayouts;
};

/// It holds its shaders, which a program lets go of when it is reloaded. The rest is the cache's.
struct D3D11PipelineState final : PipelineState
{
    explicit D3D11PipelineState( Type type )
        : PipelineState( type )
    {
    }

    const BindingCounts& getBindings( Vorl::ProgramStage stage ) const
    {
        return bindings[std::size_t( stage )];
    }

    ComPtr<ID3D11VertexShader> vertexShader;
    ComPtr<ID3D11GeometryShader> geometryShader;
    ComPtr<ID3D11PixelShader> pixelShader;
    ComPtr<ID3D11ComputeShader> computeShader;
    std::array<BindingCounts, std::size_t( Vorl::ProgramStage::RayTracing ) + 1> bindings;

    ID3D11BlendState* blendState = nullptr;
    ID3D11RasterizerState* rasterizerState = nullptr;
    ID3D11DepthStencilState* depthStencilState = nullptr;
    const SamplerStateSet* samplers = nullptr;
    const InputLayoutEntry* inputLayout = nullptr; ///< null without a vertex program or a declaration
    bool adjacency = false;
};

} // namespace Ogre
