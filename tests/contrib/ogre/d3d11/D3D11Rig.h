#pragma once

#include <OgreHardwarePixelBuffer.h>

#include <contrib/ogre/d3d11/D3D11Device.h>
#include <support/RenderRig.h>

/// A triangle to draw, once the card has been described and Begin is called.
struct D3D11Rig
    : testing::Test
    , RenderRig
{
    void Begin( std::string_view renderSystem = "dx11" )
    {
        Start( renderSystem );
        triangle = MakeTriangle();
        desc = Describe();
        picture = MakeTexture( "picture", Ogre::TU_RENDERTARGET );
    }

    void End()
    {
        triangle.reset();
        Stop();
    }

    void Prepare( Ogre::RenderContext& context, Ogre::DrawTarget* target, bool readOnlyDepth = false )
    {
        context.setRenderTarget( target, readOnlyDepth );
        context.setViewport( target->getWholeViewport() );
        context.setPipelineState( backend->createPipelineState(
            desc, triangle->vertexData.vertexDeclaration, target, triangle->operation.operationType ) );
    }

    /// The description of what it throws.
    static std::string Catch( const std::function<void()>& function )
    {
        try
        {
            function();
        }
        catch ( const std::exception& error )
        {
            return error.what();
        }
        return "nothing was thrown";
    }

    std::unique_ptr<Triangle> triangle;
    Ogre::PipelineStateDesc desc;
    Ogre::TexturePtr picture;
};
