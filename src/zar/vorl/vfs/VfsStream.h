#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/io/SeekableStream.h>

namespace Vorl
{

class Vfs;

/// Reads a file of the file system piece by piece. Seek to the end and ask Tell for the size.
class VfsStream final : public SeekableStream
{
public:
    /// The file system must outlive the stream. A size of 0 is looked up when it is needed.
    VfsStream( Vfs* vfs, UtfStringView path, std::int64_t fileSize = 0 );

    std::int64_t Read( void* buffer, std::int64_t count ) override;

    /// Reported: data files are only read.
    std::int64_t Write( const void* buffer, std::int64_t count ) override;

    /// Answers the new position. From the end there is only the end itself, whatever the offset.
    std::int64_t Seek( std::int64_t offset, SeekOrigin origin ) override;

    std::int64_t Tell() override { return m_position; }

    /// Reported, since it may not be known.
    std::int64_t GetSize() override;

private:
    UtfString m_path;
    Vfs* m_vfs;
    std::int64_t m_fileSize;
    std::int64_t m_position = 0;
};

} // namespace Vorl
