#pragma once

#include <vorl/io/SeekableStream.h>

namespace Vorl
{

/// A stream over a buffer of its own, which grows as it is written and never shrinks. The position always
/// lies between 0 and the size.
class MemoryStream final : public SeekableStream
{
public:
    MemoryStream();

    /// Holds what the source has from its position on, in a buffer of the source's size.
    explicit MemoryStream( SeekableStream& source );

    /// Leaves the other stream empty and without a buffer; it can be written again.
    MemoryStream( MemoryStream&& other ) noexcept;
    MemoryStream& operator=( MemoryStream&& other ) noexcept;

    ~MemoryStream() override;

    std::int64_t Read( void* buffer, std::int64_t count ) override;
    std::int64_t Write( const void* buffer, std::int64_t count ) override;

    /// Answers the new position. An offset from the end counts backwards.
    std::int64_t Seek( std::int64_t offset, SeekOrigin origin ) override;

    std::int64_t Tell() override { return m_position; }

    std::int64_t GetSize() override { return m_size; }

    /// Makes room for at least `capacity` bytes.
    void Reserve( std::int64_t capacity );

    /// Makes the stream `size` bytes long; the caller may then fill them through GetData.
    void Resize( std::int64_t size );

    /// Forgets the bytes and keeps the buffer.
    void Clear();

    /// The first byte, aligned to 16; null after the stream was moved from.
    char* GetData() { return m_data; }

    const char* GetData() const { return m_data; }

    std::int64_t GetCapacity() const { return m_capacity; }

private:
    char* m_data = nullptr;
    std::int64_t m_position = 0;
    std::int64_t m_size = 0;
    std::int64_t m_capacity = 0;
};

} // namespace Vorl
