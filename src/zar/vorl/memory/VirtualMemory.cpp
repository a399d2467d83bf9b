#include <vorl/memory/VirtualMemory.h>

#include <sys/mman.h>

namespace Vorl
{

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
