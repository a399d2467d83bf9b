#pragma once

#include <cstdint>
#include <map>
#include <mutex>

#include <vorl/base/StringHash.h>
#include <vorl/memory/DebugAllocator.h>

namespace Vorl
{

/// Which reports the developer does not want to see again, by the place that makes them. It is forgotten
/// when the process ends.
class DeveloperBoxContext
{
public:
    static constexpr std::int32_t cAlways = -1;

    /// Whether to skip a report of this place. Every call uses up one of the count.
    bool ConsumeIgnore( StringHash location );

    /// Skips that many reports of a place from now on. Without a location nothing is remembered.
    void SetIgnoreCount( StringHash location, std::int32_t count );

private:
    std::mutex m_mutex;
    std::map<StringHash, std::int32_t, std::less<>, DebugAllocator<std::pair<const StringHash, std::int32_t>>>
        m_ignoreCounts;
};

DeveloperBoxContext* GetDeveloperBoxContext();

} // namespace Vorl
