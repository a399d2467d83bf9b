#include <vorl/memory/VirtualMemory.h>

#include <cstring>

#include <sys/mman.h>
#include <unistd.h>

#include <vorl/memory/RoundUp.h>

namespace Vorl
{

Block AllocateVirtualMemory( std::size_t size )
{
    static const std::size_t pageSize = sysconf( _SC_PAGESIZE );
    const std::size_t rounded = RoundUp( size, pageSize );
    if ( rounded < size || size == 0 )
        return {};
#ifdef VORL_SYSTEM_HEAP
    void* memory = AlignedAllocate( rounded, pageSize );
    return memory ? Block{ std::memset( memory, 0, rounded ), rounded } : Block{};
#else
    void* memory = mmap( nullptr, rounded, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0 );
    return memory != MAP_FAILED ? Block{ memory, rounded } : Block{};
#endif
}

void ReleaseVirtualMemory( Block block )
{
#ifdef VORL_SYSTEM_HEAP
    AlignedDeallocate( block.pointer );
#else
    if ( block.pointer )
        munmap( block.pointer, block.size );
#endif
}

void AskForLargePages( Block block )
{
    constexpr std::uintptr_t cLargePage = 2 << 20;
    const auto address = reinterpret_cast<std::uintptr_t>( block.pointer );
    const std::uintptr_t begin = ( address + cLargePage - 1 ) & -cLargePage;
    const std::uintptr_t end = ( address + block.size ) & -cLargePage;
    if ( begin < end )
        madvise( reinterpret_cast<void*>( begin ), end - begin, MADV_HUGEPAGE );
}

} // namespace Vorl
