#pragma once

#include <contrib/ogre/d3d12/D3D12Gpu.h>
#include <contrib/ogre/d3d12/D3D12PipelineFactory.h>
#include <contrib/ogre/render/RenderBackend.h>

namespace Ogre
{

/// The render system "dx12". Nobody needs this header to use it:
///
///     const auto backend = RenderBackend::create( "dx12" );
class D3D12RenderSystem final : public RenderBackend
{
public:
    D3D12RenderSystem();

    ~D3D12RenderSystem() override { shutdown(); }

    /// Between initialise and shutdown.
    D3D12Gpu& getGpu() const { return *m_gpu; }

    std::unique_ptr<RenderContext> createRenderContext( const String& name ) override;
    void executeContext( std::span<RenderContext* const> contexts ) override;

private:
    void createDevice() override;
    void createManagers( Managers& managers ) override;
    void waitUntilIdle() override;
    void waitForFrameBeforeLast() override;
    void destroyDevice() override;
    std::unique_ptr<DrawWindow> createWindow( const WindowDesc& desc ) override;
    std::shared_ptr<DrawDepthBuffer> createDepthBufferFor( const DrawTarget& target ) override;
    std::unique_ptr<PipelineState> buildPipelineState( const GraphicsRequest& request ) override;
    std::unique_ptr<PipelineState> buildPipelineState(
        const PipelineStateDesc& desc, const HlslProgram& program ) override;

    std::unique_ptr<D3D12Gpu> m_gpu;
    std::optional<D3D12PipelineFactory> m_pipelineFactory;
    Vorl::Vector<D3D12Recording*> m_submission;
};

} // namespace Ogre
