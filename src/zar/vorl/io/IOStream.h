#pragma once

#include <cstdint>

namespace Vorl
{

/// Where bytes are read from and written to. Every stream is used by one thread at a time.
class IOStream
{
public:
    virtual ~IOStream() = default;

    /// Reads up to `count` bytes; answers how many there were, 0 at the end.
    virtual std::int64_t Read( void* buffer, std::int64_t count ) = 0;

    /// Answers how many bytes were taken.
    virtual std::int64_t Write( const void* buffer, std::int64_t count ) = 0;
};

} // namespace Vorl
