#pragma once

#include <cstdint>
#include <string>

namespace Theora
{

/// Where a clip gets the bytes of its file. One thread at a time uses it.
class VideoDataSource
{
public:
    virtual ~VideoDataSource() = default;

    /// Answers how many bytes there were; 0 at the end.
    virtual int read( void* buffer, int count ) = 0;
    virtual std::string getName() const = 0;
    virtual void seek( std::uint64_t position ) = 0;
    virtual std::uint64_t getSize() = 0;
    virtual std::uint64_t getPosition() = 0;
};

} // namespace Theora
