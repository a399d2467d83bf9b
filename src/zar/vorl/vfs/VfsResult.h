#pragma once

#include <cstdint>
#include <functional>

namespace Vorl
{

/// How far a request has come.
enum class VfsState : std::int32_t
{
    Open = 1,
    Done = 2
};

enum class VfsError : std::uint8_t
{
    None = 0,
    ReadFailed = 1, ///< the file is there, but cannot be read
    NotFound = 2    ///< no archive has the file, or the file system has ended
};

/// What a request's completion function is told.
struct VfsResult
{
    VfsState state = VfsState::Open;
    VfsError error = VfsError::None;

    bool operator==( const VfsResult& ) const = default;
};

/// What became of a read. The bytes are fewer than asked for where the file ends.
struct VfsReadResult : VfsResult
{
    std::uint64_t bytesRead = 0;

    bool operator==( const VfsReadResult& ) const = default;
};

inline constexpr VfsReadResult cVfsNotFound{ { VfsState::Done, VfsError::NotFound } };

using VfsCallback = std::function<void( const VfsResult& result )>;
using VfsReadCallback = std::function<void( const VfsReadResult& result )>;

} // namespace Vorl
