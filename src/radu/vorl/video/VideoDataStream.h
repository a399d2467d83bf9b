#pragma once

#include <platform/video/VideoDataSource.h>
#include <vorl/memory/UniquePtr.h>

namespace Vorl
{
class SeekableStream;
class Vfs;
} // namespace Vorl

namespace Ogre
{

/// Lets the player read a file of the engine's file system: piece by piece, or with `preload` from a copy in memory.
class VideoDataStream final : public Theora::VideoDataSource
{
public:
    /// Throws when there is no such file.
    VideoDataStream( Vorl::Vfs* vfs, std::string name, bool preload );
    ~VideoDataStream() override;

    int read( void* buffer, int count ) override;

    std::string getName() const override { return m_name; }

    void seek( std::uint64_t position ) override;

    std::uint64_t getSize() override { return m_size; }

    std::uint64_t getPosition() override;

private:
    const std::string m_name;
    Vorl::UniquePtr<Vorl::SeekableStream> m_stream;
    std::int64_t m_size = 0;
};

} // namespace Ogre
