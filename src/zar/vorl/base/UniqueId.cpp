#include <vorl/base/UniqueId.h>

#include <atomic>

namespace Vorl
{

std::uint32_t NextUniqueId()
{
    static constinit std::atomic<std::uint32_t> last = 0;
    return ++last;
}

} // namespace Vorl
