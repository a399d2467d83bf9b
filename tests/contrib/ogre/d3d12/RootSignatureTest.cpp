#include <gmock/gmock.h>

#include <OgreException.h>

#include <contrib/ogre/d3d12/D3D12RootSignature.h>

using namespace Ogre;
using Layout = D3D12RootLayout;
using enum Vorl::ProgramStage;
using testing::HasSubstr;
using testing::ThrowsMessage;

TEST( D3D12RootLayout, OrdersParametersByForm )
{
    const BindingCounts vertex{ .constantBuffers = 1, .textures = 2 },
        fragment{ .constantBuffers = 1, .samplers = 2, .textures = 3 };
    const Layout graphics = Layout::forGraphics( &vertex, nullptr, &fragment );
    EXPECT_EQ( graphics.getFlags(), 0x1D );
    EXPECT_EQ( graphics.get( Layout::ConstantBuffers, Fragment ).first, 1u );
    EXPECT_EQ( graphics.get( Layout::TextureTable, Vertex ).first, 2u );
    EXPECT_EQ( graphics.get( Layout::SamplerTable, Fragment ).first, 3u );
    EXPECT_EQ( graphics.get( Layout::TextureTable, Fragment ).first, 4u );
    EXPECT_EQ( graphics.get( Layout::SamplerTable, Vertex ).count, 0u );
    EXPECT_EQ( Layout::forGraphics( nullptr, nullptr, nullptr ).getFlags(), 0x3F );

    const Layout compute =
        Layout::forCompute( { .constantBuffers = 2, .textures = 1, .buffers = 2, .bufferUavs = 1 } );
    EXPECT_EQ( compute.getFlags(), 0x3E );
    EXPECT_EQ( compute.get( Layout::Buffers, Compute ).first, 3u );
    EXPECT_EQ( compute.get( Layout::BufferUavs, Compute ).first, 5u );

    const BindingCounts here{ .buffers = 1 }, there{ .buffers = 1, .registerSpace = 1 };
    EXPECT_NE( Layout::forRays( &here ).getHash(), Layout::forRays( &there ).getHash() );
}

TEST( D3D12RootLayout, RefusesWhatCannotBeBound )
{
    const BindingCounts two{ .constantBuffers = 2 }, buffer{ .buffers = 1 },
        full{ .samplers = 1, .buffers = 30, .accelerationStructures = 1 },
        over{ .samplers = 1, .buffers = 30, .accelerationStructures = 2 };
    EXPECT_THAT( [&] { Layout::forGraphics( &two, nullptr, nullptr ); },
        ThrowsMessage<Ogre::RenderingAPIException>( HasSubstr( "Only b0 register" ) ) );
    EXPECT_THAT( [&] { Layout::forGraphics( &buffer, nullptr, &buffer ); },
        ThrowsMessage<Ogre::RenderingAPIException>( HasSubstr( "buffer SRV not supported" ) ) );
    EXPECT_NO_THROW( Layout::forRays( &full ) );
    EXPECT_THAT( [&] { Layout::forRays( &over ); },
        ThrowsMessage<Ogre::RenderingAPIException>( HasSubstr( "32 root parameters" ) ) );
}
