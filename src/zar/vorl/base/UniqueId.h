#pragma once

#include <cstdint>

namespace Vorl
{

/// A number that nobody else in the process gets: 1, 2, 3 and so on.
std::uint32_t NextUniqueId();

} // namespace Vorl
