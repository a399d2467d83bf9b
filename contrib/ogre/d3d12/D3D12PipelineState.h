#pragma once

#include <contrib/ogre/d3d12/D3D12RootSignature.h>
#include <contrib/ogre/render/PipelineStateDesc.h>

namespace Ogre
{

/// All that a context needs to bind a pipeline and what goes with it, without looking at the programs.
/// D3D12PipelineFactory fills it in.
struct D3D12PipelineState final : PipelineState
{
    static constexpr UINT cMaxInputSlots = 8;

    D3D12PipelineState( Type type, D3D12RootLayout layout )
        : PipelineState( type )
        , layout( std::move( layout ) )
    {
    }

    const D3D12RootLayout layout;
    ComPtr<ID3D12RootSignature> rootSignature;
    ComPtr<ID3D12PipelineState> pipelineObject; ///< or, for rays, the next
    ComPtr<ID3D12StateObject> stateObject;

    D3D12_GPU_DESCRIPTOR_HANDLE samplerTable{};
    UINT textureCount = 0; ///< units that the programs read
    D3D12_RESOURCE_STATES textureState = D3D12_RESOURCE_STATE_NON_PIXEL_SHADER_RESOURCE;

    unsigned inputSlots = 0; ///< a bit for each
    std::array<UINT, cMaxInputSlots> vertexSizes{};
    bool requiresAdjacency = false;

    /// By the StringHash of their names.
    std::map<std::uint64_t, const void*> shaderIdentifiers;
};

} // namespace Ogre
