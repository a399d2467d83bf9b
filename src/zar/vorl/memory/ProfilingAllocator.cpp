#include <vorl/memory/ProfilingAllocator.h>

#include <vorl/memory/GlobalAllocator.h>
#include <vorl/memory/Immortal.h>
#include <vorl/report/Report.h>

namespace Vorl
{

ProfilingAllocatorList& GetProfilingAllocatorList()
{
    static ProfilingAllocatorList* const list = []
    {
        auto* first = GetImmortal<ProfilingAllocatorList>();
        first->allocators.push_back( &GetGlobalAllocator() );
        return first;
    }();
    return *list;
}

void RegisterProfilingAllocator( ProfilingAllocator* allocator )
{
    ProfilingAllocatorList& list = GetProfilingAllocatorList();
    const std::lock_guard lock( list.mutex );
    list.allocators.push_back( allocator );
}

void UnregisterProfilingAllocator( ProfilingAllocator* allocator )
{
    ProfilingAllocatorList& list = GetProfilingAllocatorList();
    std::unique_lock lock( list.mutex );
    auto& allocVec = list.allocators;
    const auto it = std::find( allocVec.begin(), allocVec.end(), allocator );
    if ( it != allocVec.end() )
        allocVec.erase( it );
    else
    {
        lock.unlock();
        Assert( "it != allocVec.end()" );
    }
}

} // namespace Vorl
