#include <gtest/gtest.h>

#include <vorl/memory/FallbackAllocator.h>
#include <vorl/memory/LinearAllocator.h>
#include <vorl/memory/MallocAllocator.h>
#include <vorl/memory/PolymorphicAllocator.h>

using namespace Vorl;

TEST( LinearAllocator, PacksUntilTheRegionIsFull )
{
    LinearAllocator<> allocator( 100 );
    auto* start = static_cast<std::byte*>( allocator.Allocate( 3 ) );
    EXPECT_EQ( allocator.Allocate( 30 ), start + 3 );
    EXPECT_EQ( allocator.Allocate( 8, 16 ), start + 48 );
    EXPECT_EQ( allocator.Allocate( 45 ), nullptr );
    EXPECT_EQ( allocator.Allocate( std::size_t( -1 ) ), nullptr );
    EXPECT_EQ( allocator.Allocate( 44 ), start + 56 );
    EXPECT_EQ( allocator.Allocate( 1, 64 ), nullptr );
    EXPECT_TRUE( allocator.Owns( start + 99 ) );
    EXPECT_FALSE( allocator.Owns( start + 100 ) );
    allocator.Rewind();
    EXPECT_EQ( allocator.Allocate( 100 ), start );
}

TEST( LinearAllocator, LeavesToItsFallbackWhatDoesNotFit )
{
    PolymorphicAllocator<FallbackAllocator<LinearAllocator<StackBufferAllocator<256>>, WrappedAllocator>>
        stack;
    const auto isInside = [&]( void* block )
    { return block >= static_cast<void*>( &stack ) && block < static_cast<void*>( &stack + 1 ); };
    void* small = stack.Allocate( 200, 1 );
    void* large = stack.Allocate( 57, 1 );
    EXPECT_TRUE( isInside( small ) );
    EXPECT_FALSE( isInside( large ) );
    EXPECT_TRUE( isInside( stack.Allocate( 56, 1 ) ) );
    stack.Deallocate( small );
    stack.Deallocate( large );

    PolymorphicAllocator<FallbackAllocator<LinearAllocator<MallocAllocator>, MallocAllocator>> noRegion(
        std::in_place, 0 );
    void* block = noRegion.Allocate( 1 );
    EXPECT_NE( block, nullptr );
    noRegion.Deallocate( block );
}
