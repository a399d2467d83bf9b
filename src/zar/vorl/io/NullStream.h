#pragma once

#include <vorl/io/SeekableStream.h>

namespace Vorl
{

/// Takes and gives any number of bytes without moving one: for callers that only want to be run.
class NullStream final : public SeekableStream
{
public:
    std::int64_t Read( void*, std::int64_t count ) override { return count; }

    std::int64_t Write( const void*, std::int64_t count ) override { return count; }

    std::int64_t Seek( std::int64_t, SeekOrigin ) override { return 0; }

    std::int64_t Tell() override { return 0; }

    std::int64_t GetSize() override { return 0; }
};

} // namespace Vorl
