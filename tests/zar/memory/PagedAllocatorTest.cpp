#include <set>
#include <vector>

#include <gtest/gtest.h>
#include <support/ReportRecorder.h>

#include <vorl/memory/LinearAllocator.h>
#include <vorl/memory/PagedBlockAllocator.h>
#include <vorl/memory/ProfilingMallocAllocator.h>

using namespace Vorl;

namespace
{

/// How many pages an allocator has: each is two blocks of its source.
std::uint32_t CountPages( const ProfilingMallocAllocator& source )
{
    AllocatorStats stats;
    source.GetStats( stats );
    return stats.totalBlocks / 2;
}

} // namespace

TEST( PagedBlockAllocator, AddsPagesAndReleasesEmptyOnes )
{
    ProfilingMallocAllocator source;
    {
        PagedBlockAllocator allocator( 32, 128, &source );
        std::vector<std::byte*> blocks;
        for ( int i = 0; i < 128; ++i )
            blocks.push_back( static_cast<std::byte*>( allocator.Allocate( 32 ) ) );
        for ( int i = 1; i < 128; ++i )
            EXPECT_EQ( blocks[i], blocks[i - 1] + 32 );
        EXPECT_EQ( CountPages( source ), 1u );

        void* other = allocator.Allocate( 20 );
        EXPECT_EQ( CountPages( source ), 2u );
        EXPECT_TRUE( allocator.Owns( other ) );
        EXPECT_TRUE( allocator.Deallocate( other ) );
        EXPECT_EQ( CountPages( source ), 1u );
        EXPECT_FALSE( allocator.Owns( other ) );
        EXPECT_FALSE( allocator.Deallocate( other ) );

        allocator.Deallocate( blocks[70] );
        allocator.Deallocate( blocks[7] );
        std::set<void*> inUse;
        allocator.ForEachBlock( [&]( void* block ) { inUse.insert( block ); } );
        EXPECT_EQ( inUse.size(), 126u );
        EXPECT_FALSE( inUse.contains( blocks[70] ) );
        EXPECT_EQ( allocator.Allocate( 32 ), blocks[7] );
    }
    EXPECT_EQ( CountPages( source ), 0u );
}

TEST( PagedBlockAllocator, ReportsMisuseAndKeepsThePage )
{
    ReportRecorder reports;
    ProfilingMallocAllocator source;
    PagedBlockAllocator allocator( 32, 128, &source );
    EXPECT_EQ( allocator.Allocate( 33 ), nullptr );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "size <= m_blockSize" } );
    EXPECT_EQ( CountPages( source ), 0u );

    std::byte* first = static_cast<std::byte*>( allocator.Allocate( 32 ) );
    void* second = allocator.Allocate( 32 );
    EXPECT_FALSE( allocator.Deallocate( first + 8 ) );
    EXPECT_TRUE( allocator.Deallocate( first ) );
    EXPECT_FALSE( allocator.Deallocate( first ) );
    EXPECT_EQ( reports.TakeAssertions(), Texts( 2, "The freed pointer is no block in use" ) );
    EXPECT_TRUE( allocator.Owns( second ) );
}

TEST( BitmappedBlockAllocator, UsesWholeGroupsOf64AlignedBlocks )
{
    BitmappedBlockAllocator allocator( { 16, 100 } );
    std::set<void*> blocks;
    while ( void* block = allocator.Allocate( 16 ) )
    {
        EXPECT_EQ( reinterpret_cast<std::uintptr_t>( block ) % 16, 0u );
        blocks.insert( block );
    }
    EXPECT_EQ( blocks.size(), 64u );
    EXPECT_EQ( BitmappedBlockAllocator( { 16, 63 } ).Allocate( 16 ), nullptr );
}

TEST( PagedAllocator, ServesLinearPagesAndKeepsNoneForWhatNeverFits )
{
    ProfilingMallocAllocator source;
    PagedAllocator<LinearAllocator<>> allocator( 131072, &source );
    EXPECT_EQ( allocator.Allocate( 131073 ), nullptr );
    EXPECT_EQ( CountPages( source ), 0u );

    auto* first = static_cast<std::byte*>( allocator.Allocate( 100001 ) );
    void* second = allocator.Allocate( 100000 );
    EXPECT_EQ( allocator.Allocate( 7 ), first + 100001 );
    EXPECT_EQ( CountPages( source ), 2u );
    EXPECT_TRUE( allocator.Deallocate( second ) );
    EXPECT_EQ( CountPages( source ), 1u );
    EXPECT_FALSE( allocator.Deallocate( second ) );
    allocator.FreeAllPages();
    EXPECT_EQ( CountPages( source ), 0u );
}
