#pragma once

#include <vorl/io/IOStream.h>

namespace Vorl
{

/// What the offset of a seek counts from.
enum class SeekOrigin
{
    Start = 0,
    Current = 1,
    End = 2
};

/// A stream with a position and a size.
class SeekableStream : public IOStream
{
public:
    /// Moves the position. What it answers, and which way an offset from the end counts, is told by each
    /// stream; ask Tell for the new position.
    virtual std::int64_t Seek( std::int64_t offset, SeekOrigin origin ) = 0;

    virtual std::int64_t Tell() = 0;

    virtual std::int64_t GetSize() = 0;
};

} // namespace Vorl
