#include <vorl/event/EntityEventQueueRegistry.h>

#include <vorl/base/SingletonFactory.h>

namespace Vorl
{

EntityEventQueueRegistry& GetEntityEventQueueRegistry()
{
    return *GetSingleton<EntityEventQueueRegistry>();
}

} // namespace Vorl
