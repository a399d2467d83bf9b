#pragma once

#include <cstdint>

namespace Vorl
{

/// What stands before every block that is counted.
struct BlockHeader
{
    std::uint64_t size; ///< as requested
    std::uint64_t mark; ///< tells the allocator below whether the block is free, and what kind it is
};

} // namespace Vorl
