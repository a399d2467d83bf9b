#include <vorl/config/ConfigVariable.h>

namespace Vorl
{

// How many threads load resources, and how many transfer buffers they have.
static const ConfigVariable<unsigned> s_resourceManagerThreadCount( "resource_manager_thread_count", 4, 2 );
static const ConfigVariable<unsigned> s_resourceManagerWorkerBufferCount(
    "resource_manager_worker_buffer_count", 4, 32 );

} // namespace Vorl
