#pragma once

#include <contrib/ogre/d3d12/D3D12PipelineState.h>
#include <contrib/ogre/render/DrawOperation.h>
#include <contrib/ogre/render/DrawTarget.h>

namespace Ogre
{

class D3D12Gpu;
class HlslProgram;

/// Builds pipeline states, one at a time, and keeps the root signatures and tables of samplers that they share.
/// Programs that do not go together, or not with the vertices, throw.
class D3D12PipelineFactory
{
public:
    /// Any of them may be null.
    struct GraphicsPrograms
    {
        const HlslProgram* vertex;
        const HlslProgram* geometry;
        const HlslProgram* fragment;
    };

    explicit D3D12PipelineFactory( D3D12Gpu& gpu )
        : m_gpu( gpu )
    {
    }

    std::unique_ptr<D3D12PipelineState> createGraphics( const PipelineStateDesc& desc,
        const GraphicsPrograms& programs, const VertexDeclaration* declaration, const DrawTarget* target,
        DrawOperation::Type operationType );
    std::unique_ptr<D3D12PipelineState> createCompute(
        const PipelineStateDesc& desc, const HlslProgram& program );
    std::unique_ptr<D3D12PipelineState> createRayTracing(
        const PipelineStateDesc& desc, const HlslProgram& library );

private:
    /// With its root signature, and with samplers and texture units for the most demanding of `programs`.
    std::unique_ptr<D3D12PipelineState> begin( PipelineState::Type type, D3D12RootLayout layout,
        const String& name, const PipelineStateDesc& desc, std::span<const BindingCounts* const> programs );
    ID3D12RootSignature* getRootSignature( const D3D12RootLayout& layout, const String& name );
    D3D12_GPU_DESCRIPTOR_HANDLE getSamplerTable( const PipelineStateDesc& desc, UINT needed );

    D3D12Gpu& m_gpu;
    std::map<std::uint64_t, ComPtr<ID3D12RootSignature>> m_rootSignatureMap;
    std::map<std::uint64_t, D3D12_GPU_DESCRIPTOR_HANDLE> m_samplerTableMap;
};

} // namespace Ogre
