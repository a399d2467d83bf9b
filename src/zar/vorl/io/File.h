#pragma once

#include <vorl/io/SeekableStream.h>

namespace Vorl
{

/// A stream that may hold back what was written until it is flushed.
class File : public SeekableStream
{
public:
    /// Answers 1, or -1 when something could not be written.
    virtual int Flush() = 0;
};

} // namespace Vorl
