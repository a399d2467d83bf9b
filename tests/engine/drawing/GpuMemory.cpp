#include <gmock/gmock.h>

#include <thread>

#include <support/RenderRig.h>
#include <vorl/drawing/GpuMemoryAllocator.h>

using namespace Vorl;

struct GpuMemory
    : testing::Test
    , RenderRig
{
    GpuMemory() { Start( "dx12" ); }

    static int CountBlocks( const auto& allocator )
    {
        int blocks = 0;
        allocator.ForEachBlock( [&]( auto& ) { ++blocks; } );
        return blocks;
    }
};

TEST_F( GpuMemory, ThreadsGetPiecesThatBeginAtWholeVerticesAndNeverOverlap )
{
    for ( const std::size_t blockSize : { 4'000, 400'000 } )
    {
        VertexBufferAllocator allocator( blockSize );
        EXPECT_FALSE( allocator.Allocate( 1 ) );
        EXPECT_EQ( reports.TakeAssertions().size(), 1u );
        std::vector<GpuAllocation<Ogre::HardwareVertexBuffer>> pieces( 400 );
        for ( int round = 0; round < 2; ++round )
        {
            allocator.MapAll();
            {
                std::vector<std::jthread> threads;
                for ( std::size_t first = 0; first < 4; ++first )
                    threads.emplace_back(
                        [&, first]
                        {
                            for ( std::size_t i = first; i < pieces.size(); i += 4 )
                                pieces[i] = allocator.Allocate( 440, 44 );
                        } );
            }
            std::ranges::sort( pieces, {}, []( const auto& piece ) { return piece.m_address; } );
            for ( std::size_t i = 1; i < pieces.size(); ++i )
            {
                EXPECT_GE( pieces[i].m_address - pieces[i - 1].m_address, 440 );
                EXPECT_EQ( pieces[i].m_offset % 44, 0u );
                EXPECT_LE( pieces[i].m_offset + 440, pieces[i].m_buffer->getSizeInBytes() );
            }
            allocator.UnmapAll();
        }
    }
}

TEST_F( GpuMemory, WithoutOffsetsTheSmallestBufferThatFitsIsUsedAgainAndIdleOnesGo )
{
    UniformBufferAllocator allocator( UniformBufferAllocator::cBlockForEach );
    allocator.MapAll();
    const auto large = allocator.Allocate( 512 ), small = allocator.Allocate( 1 );
    EXPECT_NE( large.m_buffer, small.m_buffer );
    for ( int round = 0; round < 20; ++round )
    {
        allocator.UnmapAll();
        allocator.MapAll();
        EXPECT_EQ( allocator.Allocate( 256 ).m_buffer, small.m_buffer );
        if ( round == 0 )
        {
            EXPECT_EQ( allocator.Allocate( 256 ).m_buffer, large.m_buffer );
        }
    }
    EXPECT_EQ( CountBlocks( allocator ), 1 );
}

TEST_F( GpuMemory, WhatAPeakTookGoesBack )
{
    VertexBufferAllocator allocator( 4000 );
    for ( int round = 0; round < 20; ++round )
    {
        allocator.MapAll();
        for ( int piece = 0; piece < ( round == 0 ? 10 : 1 ); ++piece )
            EXPECT_TRUE( allocator.Allocate( 3000 ) );
        allocator.UnmapAll();
    }
    EXPECT_EQ( CountBlocks( allocator ), 1 );
}
