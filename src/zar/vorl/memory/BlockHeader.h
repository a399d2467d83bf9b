#pragma once

#include <cstdint>

namespace Vorl
{

/// What stands before every block of the process's heap.
struct BlockHeader
{
    std::uint64_t size; ///< as requested
    std::uint64_t mark; ///< where the block belongs, or that it is free
};

} // namespace Vorl
