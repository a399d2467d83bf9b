#include <vorl/config/ConfigVariable.h>

namespace Vorl
{

// How many threads load resources, and how many transfer buffers they have.
static ConfigVariable<unsigned> s_resourceManagerThreadCount( "resource_manager_thread_count", 4, 2 );
static ConfigVariable<unsigned> s_resourceManagerWorkerBufferCount(
    "resource_manager_worker_buffer_count", 4, 32 );

// A player's choice, for the game to read: 0 stands for a window.
static ConfigVariable<int> s_fullScreen( "full_screen", 2, 0 );

} // namespace Vorl
