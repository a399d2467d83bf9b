#pragma once

#include <platform/d3d11/Descriptions.h>

// The part of Direct3D 11 that the engine calls, on the cards of Gpu::Machine. Deferred contexts bind and draw; the
// immediate one copies, maps and executes, for one thread at a time. Tests take versions away with
// Gpu::Machine::Withhold, and let functions fail by their names. What is done wrong is complained of.

// clang-format off
struct ID3D11DeviceChild : IUnknown
{
    /// All that it keeps is the name of a resource, WKPDID_D3DDebugObjectName.
    virtual HRESULT SetPrivateData( REFGUID kind, UINT size, const void* data ) = 0;
};

struct ID3D11Resource : ID3D11DeviceChild {};
struct ID3D11Buffer : ID3D11Resource {};
struct ID3D11Texture1D : ID3D11Resource {};
struct ID3D11Texture2D : ID3D11Resource {};
struct ID3D11Texture3D : ID3D11Resource {};

struct ID3D11ShaderResourceView : ID3D11DeviceChild {};
struct ID3D11RenderTargetView : ID3D11DeviceChild {};
struct ID3D11DepthStencilView : ID3D11DeviceChild {};
struct ID3D11UnorderedAccessView : ID3D11DeviceChild {};

struct ID3D11VertexShader : ID3D11DeviceChild {};
struct ID3D11PixelShader : ID3D11DeviceChild {};
struct ID3D11GeometryShader : ID3D11DeviceChild {};
struct ID3D11ComputeShader : ID3D11DeviceChild {};
struct ID3D11InputLayout : ID3D11DeviceChild {};
struct ID3D11BlendState : ID3D11DeviceChild {};
struct ID3D11DepthStencilState : ID3D11DeviceChild {};
struct ID3D11RasterizerState : ID3D11DeviceChild {};
struct ID3D11SamplerState : ID3D11DeviceChild {};

/// It keeps alive all that was bound while it was recorded.
struct ID3D11CommandList : ID3D11DeviceChild {};

/// Tells when the card has got to where it was ended.
struct ID3D11Query : ID3D11DeviceChild {};

struct ID3D11ClassLinkage;
struct ID3D11ClassInstance;
struct ID3D10Device;

struct ID3D11DeviceContext : ID3D11DeviceChild
{
    virtual void VSSetShader( ID3D11VertexShader* shader, ID3D11ClassInstance* const* instances, UINT count ) = 0;
    virtual void PSSetShader( ID3D11PixelShader* shader, ID3D11ClassInstance* const* instances, UINT count ) = 0;
    virtual void GSSetShader( ID3D11GeometryShader* shader, ID3D11ClassInstance* const* instances, UINT count ) = 0;
    virtual void CSSetShader( ID3D11ComputeShader* shader, ID3D11ClassInstance* const* instances, UINT count ) = 0;
    virtual void VSSetConstantBuffers( UINT slot, UINT count, ID3D11Buffer* const* buffers ) = 0;
    virtual void PSSetConstantBuffers( UINT slot, UINT count, ID3D11Buffer* const* buffers ) = 0;
    virtual void GSSetConstantBuffers( UINT slot, UINT count, ID3D11Buffer* const* buffers ) = 0;
    virtual void CSSetConstantBuffers( UINT slot, UINT count, ID3D11Buffer* const* buffers ) = 0;
    virtual void VSSetShaderResources( UINT slot, UINT count, ID3D11ShaderResourceView* const* views ) = 0;
    virtual void PSSetShaderResources( UINT slot, UINT count, ID3D11ShaderResourceView* const* views ) = 0;
    virtual void GSSetShaderResources( UINT slot, UINT count, ID3D11ShaderResourceView* const* views ) = 0;
    virtual void CSSetShaderResources( UINT slot, UINT count, ID3D11ShaderResourceView* const* views ) = 0;
    virtual void VSSetSamplers( UINT slot, UINT count, ID3D11SamplerState* const* samplers ) = 0;
    virtual void PSSetSamplers( UINT slot, UINT count, ID3D11SamplerState* const* samplers ) = 0;
    virtual void GSSetSamplers( UINT slot, UINT count, ID3D11SamplerState* const* samplers ) = 0;
    virtual void CSSetSamplers( UINT slot, UINT count, ID3D11SamplerState* const* samplers ) = 0;
    virtual void CSSetUnorderedAccessViews( UINT slot, UINT count, ID3D11UnorderedAccessView* const* views, const UINT* counters ) = 0;

    virtual void IASetInputLayout( ID3D11InputLayout* layout ) = 0;
    virtual void IASetVertexBuffers( UINT slot, UINT count, ID3D11Buffer* const* buffers, const UINT* strides, const UINT* offsets ) = 0;
    virtual void IASetIndexBuffer( ID3D11Buffer* buffer, DXGI_FORMAT format, UINT offset ) = 0;
    virtual void IASetPrimitiveTopology( D3D_PRIMITIVE_TOPOLOGY topology ) = 0;
    virtual void RSSetState( ID3D11RasterizerState* state ) = 0;
    virtual void RSSetViewports( UINT count, const D3D11_VIEWPORT* viewports ) = 0;
    virtual void RSSetScissorRects( UINT count, const D3D11_RECT* rectangles ) = 0;
    virtual void OMSetBlendState( ID3D11BlendState* state, const float* factor, UINT sampleMask ) = 0;
    virtual void OMSetDepthStencilState( ID3D11DepthStencilState* state, UINT stencilReference ) = 0;
    virtual void OMSetRenderTargets( UINT count, ID3D11RenderTargetView* const* views, ID3D11DepthStencilView* depth ) = 0;

    virtual void Draw( UINT count, UINT first ) = 0;
    virtual void DrawInstanced( UINT count, UINT instances, UINT first, UINT firstInstance ) = 0;
    virtual void DrawIndexed( UINT count, UINT first, INT baseVertex ) = 0;
    virtual void DrawIndexedInstanced( UINT count, UINT instances, UINT first, INT baseVertex, UINT firstInstance ) = 0;
    virtual void Dispatch( UINT x, UINT y, UINT z ) = 0;
    virtual void ClearRenderTargetView( ID3D11RenderTargetView* view, const float* colour ) = 0;
    virtual void ClearDepthStencilView( ID3D11DepthStencilView* view, UINT flags, float depth, UINT8 stencil ) = 0;
    /// Nothing is bound afterwards.
    virtual HRESULT FinishCommandList( BOOL restoreState, ID3D11CommandList** list ) = 0;

    /// Waits for what the card still does with the resource, unless it discards or promises to overwrite nothing.
    /// Rows are padded to 256 bytes, and what is discarded is a pattern.
    virtual HRESULT Map( ID3D11Resource* resource, UINT subresource, D3D11_MAP type, UINT flags, D3D11_MAPPED_SUBRESOURCE* mapped ) = 0;
    virtual void Unmap( ID3D11Resource* resource, UINT subresource ) = 0;
    virtual void CopyResource( ID3D11Resource* to, ID3D11Resource* from ) = 0;
    virtual void CopySubresourceRegion( ID3D11Resource* to, UINT toSubresource, UINT x, UINT y, UINT z, ID3D11Resource* from, UINT fromSubresource, const D3D11_BOX* box ) = 0;
    virtual void UpdateSubresource( ID3D11Resource* texture, UINT subresource, const D3D11_BOX* box, const void* data, UINT rowPitch, UINT slicePitch ) = 0;
    virtual void GenerateMips( ID3D11ShaderResourceView* view ) = 0;
    virtual void ExecuteCommandList( ID3D11CommandList* list, BOOL restoreState ) = 0;
    virtual void End( ID3D11Query* query ) = 0;
    /// A real one answers S_FALSE until the card is there. This one waits, as its card may go on only for those who do.
    virtual HRESULT GetData( ID3D11Query* query, void* data, UINT size, UINT flags ) = 0;
    virtual void ClearState() = 0;
    virtual void Flush() = 0;
};

/// Ranges are counted in constants of 16 bytes, and come in multiples of 16 of these. Where command lists are
/// emulated, another range of the buffer that is bound already goes unnoticed.
struct ID3D11DeviceContext1 : ID3D11DeviceContext
{
    virtual void VSSetConstantBuffers1( UINT slot, UINT count, ID3D11Buffer* const* buffers, const UINT* firsts, const UINT* sizes ) = 0;
    virtual void PSSetConstantBuffers1( UINT slot, UINT count, ID3D11Buffer* const* buffers, const UINT* firsts, const UINT* sizes ) = 0;
    virtual void GSSetConstantBuffers1( UINT slot, UINT count, ID3D11Buffer* const* buffers, const UINT* firsts, const UINT* sizes ) = 0;
    virtual void CSSetConstantBuffers1( UINT slot, UINT count, ID3D11Buffer* const* buffers, const UINT* firsts, const UINT* sizes ) = 0;
};

struct ID3D11DeviceContext2 : ID3D11DeviceContext1
{
    virtual void BeginEventInt( LPCWSTR label, INT data ) = 0;
    virtual void EndEvent() = 0;
};

/// It is an IDXGIDevice1 and an ID3D11InfoQueue too.
struct ID3D11Device : IUnknown
{
    virtual HRESULT CreateBuffer( const D3D11_BUFFER_DESC* description, const D3D11_SUBRESOURCE_DATA* data, ID3D11Buffer** buffer ) = 0;
    virtual HRESULT CreateTexture1D( const D3D11_TEXTURE1D_DESC* description, const D3D11_SUBRESOURCE_DATA* data, ID3D11Texture1D** texture ) = 0;
    virtual HRESULT CreateTexture2D( const D3D11_TEXTURE2D_DESC* description, const D3D11_SUBRESOURCE_DATA* data, ID3D11Texture2D** texture ) = 0;
    virtual HRESULT CreateTexture3D( const D3D11_TEXTURE3D_DESC* description, const D3D11_SUBRESOURCE_DATA* data, ID3D11Texture3D** texture ) = 0;

    virtual HRESULT CreateShaderResourceView( ID3D11Resource* resource, const D3D11_SHADER_RESOURCE_VIEW_DESC* description, ID3D11ShaderResourceView** view ) = 0;
    virtual HRESULT CreateRenderTargetView( ID3D11Resource* resource, const D3D11_RENDER_TARGET_VIEW_DESC* description, ID3D11RenderTargetView** view ) = 0;
    virtual HRESULT CreateDepthStencilView( ID3D11Resource* resource, const D3D11_DEPTH_STENCIL_VIEW_DESC* description, ID3D11DepthStencilView** view ) = 0;
    virtual HRESULT CreateUnorderedAccessView( ID3D11Resource* resource, const D3D11_UNORDERED_ACCESS_VIEW_DESC* description, ID3D11UnorderedAccessView** view ) = 0;

    virtual HRESULT CreateVertexShader( const void* code, SIZE_T size, ID3D11ClassLinkage* linkage, ID3D11VertexShader** shader ) = 0;
    virtual HRESULT CreatePixelShader( const void* code, SIZE_T size, ID3D11ClassLinkage* linkage, ID3D11PixelShader** shader ) = 0;
    virtual HRESULT CreateGeometryShader( const void* code, SIZE_T size, ID3D11ClassLinkage* linkage, ID3D11GeometryShader** shader ) = 0;
    virtual HRESULT CreateComputeShader( const void* code, SIZE_T size, ID3D11ClassLinkage* linkage, ID3D11ComputeShader** shader ) = 0;
    virtual HRESULT CreateInputLayout( const D3D11_INPUT_ELEMENT_DESC* elements, UINT count, const void* code, SIZE_T size, ID3D11InputLayout** layout ) = 0;
    virtual HRESULT CreateBlendState( const D3D11_BLEND_DESC* description, ID3D11BlendState** state ) = 0;
    virtual HRESULT CreateDepthStencilState( const D3D11_DEPTH_STENCIL_DESC* description, ID3D11DepthStencilState** state ) = 0;
    virtual HRESULT CreateRasterizerState( const D3D11_RASTERIZER_DESC* description, ID3D11RasterizerState** state ) = 0;
    virtual HRESULT CreateSamplerState( const D3D11_SAMPLER_DESC* description, ID3D11SamplerState** state ) = 0;

    virtual HRESULT CreateQuery( const D3D11_QUERY_DESC* description, ID3D11Query** query ) = 0;
    virtual HRESULT CreateDeferredContext( UINT flags, ID3D11DeviceContext** context ) = 0;
    virtual HRESULT CheckFeatureSupport( D3D11_FEATURE feature, void* data, UINT size ) = 0;
    virtual HRESULT GetDeviceRemovedReason() = 0;
};

struct ID3D11Device1 : ID3D11Device { virtual HRESULT CreateDeferredContext1( UINT flags, ID3D11DeviceContext1** context ) = 0; };
struct ID3D11Device2 : ID3D11Device1 { virtual HRESULT CreateDeferredContext2( UINT flags, ID3D11DeviceContext2** context ) = 0; };

/// Each thread has the messages of its own calls.
struct ID3D11InfoQueue : IUnknown
{
    virtual UINT64 GetNumStoredMessages() = 0;
    /// Without `message` it tells the bytes that it needs, its text included.
    virtual HRESULT GetMessage( UINT64 index, D3D11_MESSAGE* message, SIZE_T* size ) = 0;
    virtual void ClearStoredMessages() = 0;
};

// clang-format on

COM_IDENTIFY( ID3D10Device )
COM_IDENTIFY( ID3D11Device )
COM_IDENTIFY( ID3D11Device1 )
COM_IDENTIFY( ID3D11Device2 )
COM_IDENTIFY( ID3D11InfoQueue )
COM_IDENTIFY( ID3D11DeviceContext )
COM_IDENTIFY( ID3D11DeviceContext1 )
COM_IDENTIFY( ID3D11DeviceContext2 )
COM_IDENTIFY( ID3D11CommandList )
COM_IDENTIFY( ID3D11Query )
COM_IDENTIFY( ID3D11Buffer )
COM_IDENTIFY( ID3D11Texture1D )
COM_IDENTIFY( ID3D11Texture2D )
COM_IDENTIFY( ID3D11Texture3D )
COM_IDENTIFY( ID3D11ShaderResourceView )
COM_IDENTIFY( ID3D11RenderTargetView )
COM_IDENTIFY( ID3D11DepthStencilView )
COM_IDENTIFY( ID3D11UnorderedAccessView )
COM_IDENTIFY( ID3D11VertexShader )
COM_IDENTIFY( ID3D11PixelShader )
COM_IDENTIFY( ID3D11GeometryShader )
COM_IDENTIFY( ID3D11ComputeShader )
COM_IDENTIFY( ID3D11InputLayout )
COM_IDENTIFY( ID3D11BlendState )
COM_IDENTIFY( ID3D11DepthStencilState )
COM_IDENTIFY( ID3D11RasterizerState )
COM_IDENTIFY( ID3D11SamplerState )

/// An adapter goes with D3D_DRIVER_TYPE_UNKNOWN. Without one it takes the first card that is no software.
HRESULT D3D11CreateDevice( IDXGIAdapter* adapter, D3D_DRIVER_TYPE type, void* module, UINT flags,
    const D3D_FEATURE_LEVEL* levels, UINT levelCount, UINT version, ID3D11Device** device,
    D3D_FEATURE_LEVEL* level, ID3D11DeviceContext** context );
