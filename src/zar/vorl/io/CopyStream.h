#pragma once

#include <vorl/io/IOStream.h>

namespace Vorl
{

/// Copies up to `count` bytes from the source's position on; answers how many were read. A target that does
/// not take them all is reported and ends the copy.
std::int64_t CopyStream( IOStream& target, IOStream& source, std::int64_t count );

} // namespace Vorl
