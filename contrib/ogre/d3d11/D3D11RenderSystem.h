#pragma once

#include <contrib/ogre/d3d11/D3D11PipelineState.h>
#include <contrib/ogre/render/RenderBackend.h>

namespace Ogre
{

/// The render system "dx11", for cards from feature level 11.0 on. The driver keeps the order of all work, and the
/// states of resources.
class D3D11RenderSystem final : public RenderBackend
{
public:
    D3D11RenderSystem();
    ~D3D11RenderSystem() override;

    std::unique_ptr<RenderContext> createRenderContext( const String& name ) override;
    void executeContext( std::span<RenderContext* const> contexts ) override;

private:
    void createDevice() override;
    void createManagers( Managers& managers ) override;
    void waitForFrameBeforeLast() override;
    void destroyDevice() override;

    std::unique_ptr<DrawWindow> createWindow( const WindowDesc& desc ) override;
    std::shared_ptr<DrawDepthBuffer> createDepthBufferFor( const DrawTarget& target ) override;
    std::unique_ptr<PipelineState> buildPipelineState( const GraphicsRequest& request ) override;
    std::unique_ptr<PipelineState> buildPipelineState(
        const PipelineStateDesc& desc, const HlslProgram& program ) override;

    std::optional<D3D11Device> m_device;
    std::optional<D3D11StateCache> m_states;
    std::array<ComPtr<ID3D11Query>, 2> m_frameEnds; ///< of the last frame, and of the one before
};

} // namespace Ogre
