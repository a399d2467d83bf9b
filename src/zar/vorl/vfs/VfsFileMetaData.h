#pragma once

#include <cstdint>

namespace Vorl
{

/// What a listing knows of a file.
struct VfsFileMetaData
{
    std::uint64_t size = 0;  ///< in bytes
    std::uint64_t stamp = 0; ///< another one after every change; only ever compared

    bool operator==( const VfsFileMetaData& ) const = default;
};

} // namespace Vorl
