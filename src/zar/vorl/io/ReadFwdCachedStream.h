#pragma once

#include <vorl/base/Vector.h>
#include <vorl/io/SeekableStream.h>

namespace Vorl
{

/// Reads ahead in another stream, so that many small reads become one large one. After every read the other
/// stream stands where this one does; it may also be moved directly.
class ReadFwdCachedStream final : public SeekableStream
{
public:
    /// The source must outlive this stream.
    ReadFwdCachedStream( SeekableStream* source, std::size_t capacity );

    /// A read of more than the capacity goes straight to the source.
    std::int64_t Read( void* buffer, std::int64_t count ) override;

    // These are the source's.
    std::int64_t Write( const void* buffer, std::int64_t count ) override;

    std::int64_t Seek( std::int64_t offset, SeekOrigin origin ) override
    {
        return m_source->Seek( offset, origin );
    }

    std::int64_t Tell() override { return m_source->Tell(); }

    std::int64_t GetSize() override { return m_source->GetSize(); }

private:
    SeekableStream* m_source;
    Vector<char> m_cache;
    std::int64_t m_start = 0; ///< the source's position of the first cached byte
    std::int64_t m_valid = 0; ///< how many bytes are cached
};

} // namespace Vorl
