#include <platform/gpu/vulkan/Pool.h>

#include <iterator>

namespace Gpu::Vulkan
{

std::optional<std::uint64_t> Room::Take( std::uint64_t size, std::uint64_t alignment )
{
    for ( auto part = m_free.begin(); part != m_free.end(); ++part )
    {
        const auto [first, length] = *part;
        const std::uint64_t start = ( first + alignment - 1 ) / alignment * alignment;
        const std::uint64_t end = first + length;
        if ( start + size > end )
            continue;
        if ( start == first )
            m_free.erase( part );
        else
            part->second = start - first;
        if ( start + size < end )
            m_free[start + size] = end - start - size;
        return start;
    }
    return std::nullopt;
}

void Room::GiveBack( std::uint64_t start, std::uint64_t size )
{
    const auto next = m_free.lower_bound( start );
    if ( next != m_free.end() && next->first == start + size )
    {
        size += next->second;
        m_free.erase( next );
    }
    const auto after = m_free.lower_bound( start );
    if ( after != m_free.begin() )
        if ( auto& [first, length] = *std::prev( after ); first + length == start )
        {
            length += size;
            return;
        }
    m_free[start] = size;
}

} // namespace Gpu::Vulkan
