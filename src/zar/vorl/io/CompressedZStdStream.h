#pragma once

#include <vorl/io/IOStream.h>
#include <vorl/memory/UniquePtr.h>

namespace Vorl
{

enum class CompressedStreamMode
{
    COMPRESS = 0,
    DECOMPRESS = 1
};

/// Compresses what is written to it into another stream, or decompresses what another stream holds. The
/// compressed bytes are plain zstd frames. A compressing stream writes one, which is complete once the stream
/// is destroyed:
///
///     MemoryStream packed;
///     {
///         CompressedZStdStream stream( &packed, CompressedStreamMode::COMPRESS, 3 );
///         stream.Write( data, size );
///     }
///
/// A fault of the data or of the other stream is reported once and ends the work: from then on nothing more
/// is read or taken.
class CompressedZStdStream final : public IOStream
{
public:
    /// The other stream must outlive this one. The level is of no account when decompressing.
    CompressedZStdStream( IOStream* stream, CompressedStreamMode mode, int level = 3 );
    ~CompressedZStdStream() override;

    /// Answers less than `count` only at the end of the compressed data.
    std::int64_t Read( void* buffer, std::int64_t count ) override;

    /// Up to 128 KiB stay here before they are compressed.
    std::int64_t Write( const void* buffer, std::int64_t count ) override;

private:
    struct Implementation;
    UniquePtr<Implementation> m_implementation;
};

} // namespace Vorl
