#include <cstring>

#include <gtest/gtest.h>

#include <vorl/memory/VirtualMemory.h>

using namespace Vorl;

TEST( VirtualMemory, ComesInWholeZeroedPages )
{
    for ( std::size_t size : { 1, 16384, 16385 } )
    {
        const Block block = AllocateVirtualMemory( size );
        ASSERT_NE( block.pointer, nullptr );
        EXPECT_GE( block.size, size );
        EXPECT_LT( block.size, size + 65536 );
        EXPECT_EQ( block.size % 4096, 0u );
        EXPECT_EQ( reinterpret_cast<std::uintptr_t>( block.pointer ) % 4096, 0u );
        const char* bytes = static_cast<const char*>( block.pointer );
        EXPECT_EQ( std::count( bytes, bytes + block.size, 0 ), std::ptrdiff_t( block.size ) );
        std::memset( block.pointer, 1, block.size );
        ReleaseVirtualMemory( block );
    }
    EXPECT_EQ( AllocateVirtualMemory( std::size_t( -1 ) ).pointer, nullptr );
    ReleaseVirtualMemory( {} );
}
