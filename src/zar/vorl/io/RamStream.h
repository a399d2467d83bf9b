#pragma once

#include <vorl/io/MemoryStream.h>
#include <vorl/io/VirtualStream.h>
#include <vorl/memory/SharedPtr.h>

namespace Vorl
{

/// Reads a whole file that is held in memory. A copy reads the same bytes from a position of its own, so
/// that several readers, on any threads, can share one file.
class RamStream final : public VirtualStream
{
public:
    explicit RamStream( MemoryStream&& bytes );

    /// Reported: the bytes never change.
    std::int64_t Write( const void* buffer, std::int64_t count ) override;

private:
    void ReadData( void* buffer, std::int64_t count ) override;

    SharedPtr<const MemoryStream> m_bytes;
};

} // namespace Vorl
