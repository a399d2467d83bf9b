#include <platform/lighting/Host.h>

namespace Lighting
{

void Host::Reset()
{
    const std::lock_guard lock( mutex );
    failing = {};
    chroma = {};
    aura = {};
}

bool Host::WaitUntil( const std::function<bool()>& condition )
{
    std::unique_lock lock( mutex );
    return applied.wait_for( lock, std::chrono::seconds( 10 ), condition );
}

Host& GetHost()
{
    static Host s_host;
    return s_host;
}

} // namespace Lighting
