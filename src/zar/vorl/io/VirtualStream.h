#pragma once

#include <vorl/io/SeekableStream.h>

namespace Vorl
{

/// A position and a size over data that a derived class fetches. Reading outside of it gives nothing.
class VirtualStream : public SeekableStream
{
public:
    std::int64_t Read( void* buffer, std::int64_t count ) override;

    /// From the start any position is taken; the others end at the first and past the last byte. An offset
    /// from the end counts forwards. Answers 0 when the new position equals the offset, otherwise 1.
    std::int64_t Seek( std::int64_t offset, SeekOrigin origin ) override;

    std::int64_t Tell() override { return m_position; }

    std::int64_t GetSize() override { return m_size; }

protected:
    /// Delivers exactly `count` bytes, all of which exist, from the position on.
    virtual void ReadData( void* buffer, std::int64_t count ) = 0;

    std::int64_t m_position = 0;
    std::int64_t m_size = 0;
};

} // namespace Vorl
