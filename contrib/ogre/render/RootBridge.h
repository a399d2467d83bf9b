#pragma once

#include <contrib/ogre/render/RenderBackend.h>

#include <OgreGpuProgramManager.h>
#include <OgreRenderSystem.h>

namespace Ogre
{

/// The root's render system while it lives. It draws nothing: it is where the library looks up what the card
/// can do, and it brings the manager without which no program can be named.
class RootBridge final : public RenderSystem
{
public:
    explicit RootBridge( const RenderCapabilities& capabilities );
    ~RootBridge() override;

    // clang-format off
    const String& getName() const override { return mRealCapabilities->getRenderSystemName(); }
    RenderSystemCapabilities* createRenderSystemCapabilities() const override { return new RenderSystemCapabilities( *mRealCapabilities ); }
    void _convertProjectionMatrix( const Matrix4& source, Matrix4& destination, bool forGpuProgram ) override { RenderBackend::convertProjectionMatrix( source, destination, forGpuProgram ); }
    Real getHorizontalTexelOffset() override { return 0; }
    Real getVerticalTexelOffset() override { return 0; }
    Real getMinimumDepthInputValue() override { return 0; }
    Real getMaximumDepthInputValue() override { return 1; }

    String validateConfigOptions() override { return {}; }
    HardwareOcclusionQuery* createHardwareOcclusionQuery() override { return nullptr; }
    MultiRenderTarget* createMultiRenderTarget( const String& ) override { return nullptr; }
    DepthBuffer* _createDepthBufferFor( RenderTarget* ) override { return nullptr; }
    void setConfigOption( const String&, const String& ) override {}
    void initialiseFromRenderSystemCapabilities( RenderSystemCapabilities*, RenderTarget* ) override {}
    void _setSampler( size_t, Sampler& ) override {}
    void _setTexture( size_t, bool, const TexturePtr& ) override {}
    void setColourBlendState( const ColourBlendState& ) override {}
    void _setAlphaRejectSettings( CompareFunction, unsigned char, bool ) override {}
    void _endFrame() override {}
    void _setViewport( Viewport* ) override {}
    void _setCullingMode( CullingMode ) override {}
    void _setDepthBufferParams( bool, bool, CompareFunction ) override {}
    void _setDepthBias( float, float ) override {}
    void _setPolygonMode( PolygonMode ) override {}
    void setStencilCheckEnabled( bool ) override {}
    void setStencilBufferParams( CompareFunction, uint32, uint32, uint32, StencilOperation, StencilOperation, StencilOperation, bool, bool ) override {}
    void bindGpuProgramParameters( GpuProgramType, const GpuProgramParametersPtr&, uint16 ) override {}
    void setScissorTest( bool, const Rect& ) override {}
    void clearFrameBuffer( unsigned, const ColourValue&, Real, unsigned short ) override {}
    void _setRenderTarget( RenderTarget* ) override {}
    void beginProfileEvent( const String& ) override {}
    void endProfileEvent() override {}
    void markProfileEvent( const String& ) override {}

    // clang-format on

private:
    std::optional<GpuProgramManager> m_programManager;
};

} // namespace Ogre
