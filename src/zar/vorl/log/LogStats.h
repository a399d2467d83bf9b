#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <source_location>

#include <vorl/memory/DebugAllocator.h>

namespace Vorl
{

/// How much has been written to the log, in all and by each place.
class LogStats
{
public:
    void Add( const std::source_location& location, std::size_t bytes );

    std::uint64_t GetTotalBytes() const;

    /// The bytes of one place; lines without location count for the empty one.
    std::uint64_t GetBytes( const std::source_location& location ) const;

private:
    /// The compiler's text of the file, known by its address, and the line.
    using Place = std::pair<const char*, unsigned>;

    mutable std::mutex m_mutex;
    std::uint64_t m_totalBytes = 0;
    std::map<Place, std::uint64_t, std::less<>, DebugAllocator<std::pair<const Place, std::uint64_t>>>
        m_bytes;
};

LogStats* GetLogStats();

} // namespace Vorl
