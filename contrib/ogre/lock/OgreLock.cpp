#include <contrib/ogre/lock/OgreLock.h>

#include <mutex>

namespace Vorl
{

static constinit std::recursive_mutex g_mutex;

OgreLock::OgreLock()
{
    g_mutex.lock();
}

OgreLock::~OgreLock()
{
    g_mutex.unlock();
}

} // namespace Vorl
