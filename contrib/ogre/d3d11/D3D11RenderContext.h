#pragma once

#include <contrib/ogre/d3d11/D3D11PipelineState.h>
#include <contrib/ogre/render/RenderContext.h>

namespace Ogre
{

/// Records on a deferred context, and leaves out what is bound already. As on Direct3D 12, the slots of a program's
/// buffers are counted from the register after its textures.
class D3D11RenderContext final : public RenderContext
{
public:
    D3D11RenderContext( D3D11Device& device, bool constantBufferOffsets );

    ID3D11DeviceContext& getDeferredContext() const { return *m_context.Get(); }

    void startContext() override;
    void finishDeferredContext() override;
    void submitContext() override;
    void waitContext() override;

    void render( const DrawOperation& operation ) override;
    void dispatch( std::uint32_t x, std::uint32_t y, std::uint32_t z ) override;
    void dispatchToTarget(
        DrawTarget* target, std::uint32_t x, std::uint32_t y, std::uint32_t z, bool noBarrier ) override;
    void clearFrameBuffer(
        std::uint32_t buffers, const ColourValue& colour, float depth, std::uint16_t stencil ) override;
    void clear( std::uint32_t buffers ) override;

    void setPipelineState( const PipelineState* state ) override;
    void setStencilReference( std::uint32_t value ) override;
    void setRenderTarget( DrawTarget* target, bool readOnlyDepth, int viewIndex ) override;
    void setViewport( const DrawViewport& viewport ) override;
    void setScissorRect(
        bool enabled, std::int32_t left, std::int32_t top, std::int32_t right, std::int32_t bottom ) override;
    void setTexture( std::uint8_t unit, Stage stage, const TexturePtr& texture ) override;
    void setConstantBuffer(
        Stage stage, HardwareUniformBuffer* buffer, std::size_t size, std::size_t offset ) override;
    void setUnorderedAccessBufferShaderResource(
        std::uint8_t slot, Stage stage, HardwareUnorderedAccessBuffer* buffer, std::size_t offset ) override;
    void setUnorderedAccessBuffer( std::uint8_t slot, Stage stage, HardwareUnorderedAccessBuffer* buffer,
        std::size_t offset, bool noBarrier ) override;

    void beginEvent( const char* name ) override;
    void endEvent() override;

private:
    /// The views of a target, held so that it may end while they are set.
    struct Output
    {
        std::array<ComPtr<ID3D11RenderTargetView>, MultiDrawTarget::cMaxSurfaces> colours;
        UINT count = 0;
        ComPtr<ID3D11DepthStencilView> depth;
        ComPtr<ID3D11DepthStencilView> writableDepth;
    };

    /// What this recording has set. Plain pointers stay good, since the list holds what has been bound.
    struct Bindings
    {
        const D3D11PipelineState* pipeline = nullptr;
        const D3D11PipelineState* graphics = nullptr;     ///< the last one of that kind
        std::array<const SamplerStateSet*, 4> samplers{}; ///< by stage
        ID3D11ComputeShader* computeShader = nullptr;     ///< null while the compute stage has nothing bound
        std::uint32_t stencilReference = 0;

        Output output;
        bool outputIsBound = false;
        DrawViewport viewport;

        std::array<ComPtr<ID3D11ShaderResourceView>, cTextureUnits> textures;
        UINT textureCount = 0; ///< up to the last unit that was set
        bool texturesAreBound = true;

        const InputLayoutEntry* inputLayout = nullptr;
        const VertexDeclaration* declaration = nullptr;
        std::array<ID3D11Buffer*, InputLayoutEntry::cMaxSlots> vertexBuffers{};
        ID3D11Buffer* indexBuffer = nullptr;
        D3D_PRIMITIVE_TOPOLOGY topology = D3D_PRIMITIVE_TOPOLOGY_UNDEFINED;
    };

    void setGraphicsState( const D3D11PipelineState& state );
    void setComputeState( const D3D11PipelineState& state );
    void unbindCompute();
    void bindOutput();
    void bindTextures( Stage stage );
    void unbindTextures( Stage stage, UINT count );
    void bindSamplers( Stage stage, const D3D11PipelineState& state );
    void bindVertices( const VertexData& vertexData );

    /// Throws unless one of that kind is set.
    const D3D11PipelineState& getPipeline( bool graphics ) const;
    BindingCounts getBindings( Stage stage ) const;
    UINT countTextureRegisters( Stage stage ) const;

    D3D11Device& m_device;
    ComPtr<ID3D11DeviceContext> m_context;
    ComPtr<ID3D11DeviceContext1> m_rangeContext; ///< null where the card binds no ranges of constants
    ComPtr<ID3D11DeviceContext2> m_eventContext; ///< null before 11.2
    bool m_nativeCommandLists = true;

    bool m_recording = false;
    Bindings m_bound;
    ComPtr<ID3D11CommandList> m_commandList; ///< from when it is finished until it is submitted
    ComPtr<ID3D11Query> m_query;
};

} // namespace Ogre
