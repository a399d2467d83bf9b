#include <vorl/log/DeveloperBoxContext.h>

#include <vorl/memory/Immortal.h>

namespace Vorl
{

bool DeveloperBoxContext::ConsumeIgnore( StringHash location )
{
    const std::lock_guard lock( m_mutex );
    const auto found = m_ignoreCounts.find( location );
    if ( found == m_ignoreCounts.end() )
        return false;
    if ( found->second != cAlways && --found->second <= 0 )
        m_ignoreCounts.erase( found );
    return true;
}

void DeveloperBoxContext::SetIgnoreCount( StringHash location, std::int32_t count )
{
    if ( location.IsEmpty() )
        return;
    const std::lock_guard lock( m_mutex );
    try
    {
        m_ignoreCounts[location] = count;
    }
    catch ( const std::bad_alloc& )
    {
        // Reports do not throw. The box is shown again.
    }
}

DeveloperBoxContext* GetDeveloperBoxContext()
{
    return GetImmortal<DeveloperBoxContext>();
}

} // namespace Vorl
