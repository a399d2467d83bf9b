#pragma once

#include <atomic>
#include <cstddef>

#include <vorl/memory/BlockHeader.h>

namespace Vorl
{

/// Where threads leave free blocks of one size for each other, always `cSize` at a time. No lock; the blocks
/// themselves hold the links, and are never given back to the system.
class alignas( 64 ) FreeBatches
{
public:
    static constexpr std::size_t cSize = 64;

    void Push( BlockHeader* const* blocks );
    bool Pop( BlockHeader** blocks );

private:
    struct FreeBlock;

    /// The newest batch: the address in the upper 44 bits (it has 48, the last four zero), below it a
    /// counter of changes, so that an exchange fails when the batch was taken and left again meanwhile.
    std::atomic<std::uint64_t> m_newest = 0;
};

} // namespace Vorl
