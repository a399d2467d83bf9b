#include <vorl/log/LogStats.h>

#include <vorl/memory/Immortal.h>

namespace Vorl
{

void LogStats::Add( const std::source_location& location, std::size_t bytes )
{
    const std::lock_guard lock( m_mutex );
    m_totalBytes += bytes;
    try
    {
        m_bytes[{ location.file_name(), location.line() }] += bytes;
    }
    catch ( const std::bad_alloc& )
    {
        // The line may be the report of just that: its place goes uncounted.
    }
}

std::uint64_t LogStats::GetTotalBytes() const
{
    const std::lock_guard lock( m_mutex );
    return m_totalBytes;
}

std::uint64_t LogStats::GetBytes( const std::source_location& location ) const
{
    const std::lock_guard lock( m_mutex );
    const auto found = m_bytes.find( Place( location.file_name(), location.line() ) );
    return found == m_bytes.end() ? 0 : found->second;
}

LogStats* GetLogStats()
{
    return GetImmortal<LogStats>();
}

} // namespace Vorl
