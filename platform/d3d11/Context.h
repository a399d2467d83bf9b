#pragma once

#include <platform/d3d11/Transfers.h>

namespace D3D11
{

/// All versions of the immediate context and of deferred ones.
class Context final : public Child<ID3D11DeviceContext2, ID3D11DeviceContext1, ID3D11DeviceContext>
{
public:
    enum Kind
    {
        Immediate,
        Deferred
    };

    Context( std::shared_ptr<Driver> driver, Kind kind );

    // clang-format off
    void VSSetShader( ID3D11VertexShader* shader, ID3D11ClassInstance* const*, UINT ) override { SetPart( Vertex, shader ); }
    void PSSetShader( ID3D11PixelShader* shader, ID3D11ClassInstance* const*, UINT ) override { SetPart( Pixel, shader ); }
    void GSSetShader( ID3D11GeometryShader* shader, ID3D11ClassInstance* const*, UINT ) override { SetPart( Geometry, shader ); }
    void CSSetShader( ID3D11ComputeShader* shader, ID3D11ClassInstance* const*, UINT ) override { SetPart( Compute, shader ); }
    void IASetInputLayout( ID3D11InputLayout* layout ) override { SetPart( PipelineParts::Layout, layout ); }
    void RSSetState( ID3D11RasterizerState* state ) override { SetPart( PipelineParts::Rasterizer, state ); }
    void OMSetBlendState( ID3D11BlendState* state, const float*, UINT ) override { SetPart( PipelineParts::Blend, state ); }
    void OMSetDepthStencilState( ID3D11DepthStencilState* state, UINT stencilReference ) override;

    void VSSetConstantBuffers( UINT slot, UINT count, ID3D11Buffer* const* buffers ) override { SetConstants( Vertex, slot, { buffers, count } ); }
    void PSSetConstantBuffers( UINT slot, UINT count, ID3D11Buffer* const* buffers ) override { SetConstants( Pixel, slot, { buffers, count } ); }
    void GSSetConstantBuffers( UINT slot, UINT count, ID3D11Buffer* const* buffers ) override { SetConstants( Geometry, slot, { buffers, count } ); }
    void CSSetConstantBuffers( UINT slot, UINT count, ID3D11Buffer* const* buffers ) override { SetConstants( Compute, slot, { buffers, count } ); }
    void VSSetConstantBuffers1( UINT slot, UINT count, ID3D11Buffer* const* buffers, const UINT* firsts, const UINT* sizes ) override { SetConstants( Vertex, slot, { buffers, count }, firsts, sizes ); }
    void PSSetConstantBuffers1( UINT slot, UINT count, ID3D11Buffer* const* buffers, const UINT* firsts, const UINT* sizes ) override { SetConstants( Pixel, slot, { buffers, count }, firsts, sizes ); }
    void GSSetConstantBuffers1( UINT slot, UINT count, ID3D11Buffer* const* buffers, const UINT* firsts, const UINT* sizes ) override { SetConstants( Geometry, slot, { buffers, count }, firsts, sizes ); }
    void CSSetConstantBuffers1( UINT slot, UINT count, ID3D11Buffer* const* buffers, const UINT* firsts, const UINT* sizes ) override { SetConstants( Compute, slot, { buffers, count }, firsts, sizes ); }

    void VSSetShaderResources( UINT slot, UINT count, ID3D11ShaderResourceView* const* views ) override { SetViews( Vertex, Gpu::Register::Read, slot, count, views ); }
    void PSSetShaderResources( UINT slot, UINT count, ID3D11ShaderResourceView* const* views ) override { SetViews( Pixel, Gpu::Register::Read, slot, count, views ); }
    void GSSetShaderResources( UINT slot, UINT count, ID3D11ShaderResourceView* const* views ) override { SetViews( Geometry, Gpu::Register::Read, slot, count, views ); }
    void CSSetShaderResources( UINT slot, UINT count, ID3D11ShaderResourceView* const* views ) override { SetViews( Compute, Gpu::Register::Read, slot, count, views ); }
    void VSSetSamplers( UINT slot, UINT count, ID3D11SamplerState* const* samplers ) override { SetViews( Vertex, Gpu::Register::Sampler, slot, count, samplers ); }
    void PSSetSamplers( UINT slot, UINT count, ID3D11SamplerState* const* samplers ) override { SetViews( Pixel, Gpu::Register::Sampler, slot, count, samplers ); }
    void GSSetSamplers( UINT slot, UINT count, ID3D11SamplerState* const* samplers ) override { SetViews( Geometry, Gpu::Register::Sampler, slot, count, samplers ); }
    void CSSetSamplers( UINT slot, UINT count, ID3D11SamplerState* const* samplers ) override { SetViews( Compute, Gpu::Register::Sampler, slot, count, samplers ); }
    void CSSetUnorderedAccessViews( UINT slot, UINT count, ID3D11UnorderedAccessView* const* views, const UINT* ) override { SetViews( Compute, Gpu::Register::Unordered, slot, count, views ); }

    void IASetVertexBuffers( UINT slot, UINT count, ID3D11Buffer* const* buffers, const UINT* strides, const UINT* offsets ) override;
    void IASetIndexBuffer( ID3D11Buffer* buffer, DXGI_FORMAT format, UINT offset ) override;
    void IASetPrimitiveTopology( D3D_PRIMITIVE_TOPOLOGY topology ) override { m_list->Add( Gpu::Commands::SetTopology{ topology } ); }
    void RSSetViewports( UINT, const D3D11_VIEWPORT* view ) override { m_list->Add( Gpu::Commands::SetViewport{ { view->TopLeftX, view->TopLeftY, view->Width, view->Height } } ); }
    void RSSetScissorRects( UINT, const D3D11_RECT* rectangle ) override { m_list->Add( Gpu::Commands::SetScissor{ *rectangle } ); }
    void OMSetRenderTargets( UINT count, ID3D11RenderTargetView* const* views, ID3D11DepthStencilView* depth ) override;

    void Draw( UINT count, UINT first ) override { AddWork( Gpu::Commands::Draw{ false, count, 1, first, 0 } ); }
    void DrawInstanced( UINT count, UINT instances, UINT first, UINT ) override { AddWork( Gpu::Commands::Draw{ false, count, instances, first, 0 } ); }
    void DrawIndexed( UINT count, UINT first, INT baseVertex ) override { AddWork( Gpu::Commands::Draw{ true, count, 1, first, baseVertex } ); }
    void DrawIndexedInstanced( UINT count, UINT instances, UINT first, INT baseVertex, UINT ) override { AddWork( Gpu::Commands::Draw{ true, count, instances, first, baseVertex } ); }
    void Dispatch( UINT x, UINT y, UINT z ) override { AddWork( Gpu::Commands::Dispatch{ { x, y, z } } ); }
    void ClearRenderTargetView( ID3D11RenderTargetView* view, const float* colour ) override;
    void ClearDepthStencilView( ID3D11DepthStencilView* view, UINT flags, float depth, UINT8 stencil ) override;
    void BeginEventInt( LPCWSTR label, INT ) override;
    void EndEvent() override { m_list->Add( Gpu::Commands::EndEvent{} ); }
    HRESULT FinishCommandList( BOOL restoreState, ID3D11CommandList** list ) override;

    HRESULT Map( ID3D11Resource* resource, UINT subresource, D3D11_MAP type, UINT flags, D3D11_MAPPED_SUBRESOURCE* mapped ) override;
    void Unmap( ID3D11Resource* resource, UINT subresource ) override;
    void CopyResource( ID3D11Resource* to, ID3D11Resource* from ) override;
    void CopySubresourceRegion( ID3D11Resource* to, UINT toSubresource, UINT x, UINT y, UINT z, ID3D11Resource* from, UINT fromSubresource, const D3D11_BOX* box ) override;
    void UpdateSubresource( ID3D11Resource* texture, UINT subresource, const D3D11_BOX* box, const void* data, UINT rowPitch, UINT slicePitch ) override;
    void GenerateMips( ID3D11ShaderResourceView* view ) override;
    void ExecuteCommandList( ID3D11CommandList* list, BOOL restoreState ) override;
    void End( ID3D11Query* query ) override { static_cast<Query*>( query )->mark = driver->Mark(); }
    HRESULT GetData( ID3D11Query* query, void* data, UINT size, UINT flags ) override;
    void ClearState() override {} // it binds nothing
    void Flush() override { driver->Sweep(); }

    // clang-format on

private:
    using enum Gpu::Stage;

    static constexpr UINT cConstantSlots = 14;

    /// The immediate context's turn, for as long as it lives.
    class Turn;

    template<class Kind, class Interface>
    void SetPart( Kind kind, Interface* object )
    {
        auto* part = static_cast<Part<Interface>*>( object );
        m_parts.parts[std::size_t( kind )] = part ? &Keep( *part ).part : nullptr;
        m_pipelineIsSet = false;
    }

    template<class Interface>
    Gpu::Descriptor UseView( Interface* view )
    {
        return view ? Keep( static_cast<View<Interface>&>( *view ) ).descriptor
                    : Gpu::Descriptor{ .kind = Gpu::Descriptor::Null };
    }

    template<class Interface>
    void SetViews( Gpu::Stage stage, Gpu::Register kind, UINT slot, UINT count, Interface* const* views )
    {
        for ( UINT index = 0; index < count; ++index )
            m_list->Add( Gpu::Commands::Bind{ stage, kind, slot + index, UseView( views[index] ) } );
    }

    template<class Object>
    Object& Keep( Object& object )
    {
        m_holds.push_back( object.TakeHold() );
        return object;
    }

    template<class Command>
    void AddWork( const Command& command )
    {
        if ( !m_pipelineIsSet )
            SetPipeline();
        m_list->Add( command );
    }

    void SetPipeline();
    Gpu::Elements UseBuffer( ID3D11Buffer* buffer, UINT bindFlag, std::uint64_t offset, UINT stride );
    void SetConstants( Gpu::Stage stage, UINT slot, std::span<ID3D11Buffer* const> buffers,
        const UINT* firsts = nullptr, const UINT* sizes = nullptr );

    const Kind m_kind;
    Transfers m_transfers;
    std::atomic<int> m_users = 0;

    // Of the list that is being recorded.
    std::shared_ptr<Gpu::CommandList> m_list;
    std::vector<Hold> m_holds;
    PipelineParts m_parts;
    bool m_pipelineIsSet = false;
    std::array<std::array<ID3D11Buffer*, cConstantSlots>, Gpu::cStageCount> m_constants{};
};

} // namespace D3D11
