#pragma once

#include <OgreHardwarePixelBuffer.h>

#include <support/RenderRig.h>

/// Runs the tests of a fixture that derives from Contract for every render system.
#define FOR_EACH_RENDER_SYSTEM( Fixture )                                                                    \
    INSTANTIATE_TEST_SUITE_P(                                                                                \
        , Fixture, testing::Values( "dx11", "dx12" ), []( const auto& test ) { return test.param; } )

/// A render system with a triangle, a texture to put on it and another to draw it into.
struct Contract
    : testing::TestWithParam<const char*>
    , RenderRig
{
    Contract()
    {
        Start( GetParam() );
        triangle = MakeTriangle();
        map = MakeTexture( "map" );
        picture = MakeTexture( "picture", Ogre::TU_RENDERTARGET | Ogre::TU_UAV );
        target = GetTarget( picture );
        desc = Describe();
        constants = backend->getBufferManager().createUniformBuffer( 512 );
    }

    /// Sets all that the triangle needs.
    void Prepare(
        Ogre::RenderContext& context, Ogre::DrawTarget* into, const Ogre::PipelineStateDesc* other = nullptr )
    {
        context.setRenderTarget( into );
        context.setViewport( into->getWholeViewport() );
        context.setPipelineState( backend->createPipelineState( other ? *other : desc,
            triangle->vertexData.vertexDeclaration, into, triangle->operation.operationType ) );
        context.setConstantBuffer( Stage::Vertex, constants.get(), 256, 0 );
        context.setTexture( 0, Stage::Fragment, map );
    }

    void Draw( Ogre::RenderContext& context )
    {
        Prepare( context, target );
        context.render( triangle->operation );
    }

    Gpu::Work DrawOnce()
    {
        return Record( [this]( Ogre::RenderContext& context ) { Draw( context ); } ).at( 0 );
    }

    /// As a program would find it.
    std::uint32_t ReadFirstTexel( const Ogre::TexturePtr& texture )
    {
        const Ogre::TexturePtr elsewhere = MakeTexture( "elsewhere", Ogre::TU_RENDERTARGET, 2 );
        const auto work = Record(
            [&]( Ogre::RenderContext& context )
            {
                Prepare( context, GetTarget( elsewhere ) );
                context.setTexture( 0, Stage::Fragment, texture );
                context.render( triangle->operation );
            } );
        return work.back().Get( "map" ).As<std::uint32_t>().at( 0 );
    }

    std::unique_ptr<Triangle> triangle;
    Ogre::TexturePtr map;
    Ogre::TexturePtr picture;
    Ogre::DrawTarget* target;
    Ogre::PipelineStateDesc desc;
    Ogre::HardwareUniformBufferSharedPtr constants;
};
