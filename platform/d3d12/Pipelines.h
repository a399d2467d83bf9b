#pragma once

#include <platform/d3d12/RootSignature.h>

namespace D3D12
{

/// A pipeline on the card, for as long as this lives.
template<class... Interfaces>
class PipelineObject : public Child<Interfaces..., ID3D12Pageable>
{
public:
    PipelineObject( const Parent& parent, Gpu::Pipeline pipeline, ID3D12RootSignature* rootSignature )
        : Child<Interfaces..., ID3D12Pageable>( parent )
        , id( parent.gpu.AddPipeline( std::move( pipeline ) ) )
        , rootSignature( rootSignature )
    {
    }

    ~PipelineObject() override { this->m_parent.gpu.RemovePipeline( id ); }

    const Gpu::PipelineId id;
    const ComPtr<ID3D12RootSignature> rootSignature;
};

class PipelineState final : public PipelineObject<ID3D12PipelineState>
{
public:
    using PipelineObject::PipelineObject;

    HRESULT GetCachedBlob( ID3DBlob** ) override { return Refuse( __func__ ); }
};

using StateObject = PipelineObject<ID3D12StateObject>;

HRESULT CreatePipeline(
    const Parent& parent, const D3D12_GRAPHICS_PIPELINE_STATE_DESC& description, REFIID iid, void** object );
HRESULT CreatePipeline(
    const Parent& parent, const D3D12_COMPUTE_PIPELINE_STATE_DESC& description, REFIID iid, void** object );
HRESULT CreatePipeline(
    const Parent& parent, const D3D12_STATE_OBJECT_DESC& description, REFIID iid, void** object );

} // namespace D3D12
