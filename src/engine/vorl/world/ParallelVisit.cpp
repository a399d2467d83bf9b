#include <vorl/world/ParallelVisit.h>

#include <vorl/concurrent/ParallelFor.h>
#include <vorl/entity/ComponentAccessChecker.h>
#include <vorl/entity/Ecs.h>

namespace Vorl
{

/// More than one, so that a thread that is done early takes some of another's.
static constexpr int cSlicesPerTask = 4;

static Vector<GroupSlice> CutIntoSlices( const Vector<DefaultEcsGroup*>& groups, int sliceSize )
{
    Vector<GroupSlice> slices;
    for ( DefaultEcsGroup* const group : groups )
        for ( int first = 0; first < group->GetEntityCount(); first += sliceSize )
            slices.push_back( { group, first, std::min( first + sliceSize, group->GetEntityCount() ) } );
    return slices;
}

void VisitSlicesParallel( const Ecs& store, const ComponentMask& components, int grain,
    const std::function<void( const GroupSlice& )>& function )
{
    Vector<DefaultEcsGroup*> groups;
    store.VisitStorageGroupsMatching( groups, components, {} );
    int count = 0;
    for ( const DefaultEcsGroup* const group : groups )
        count += group->GetEntityCount();
    if ( count == 0 )
        return;

    grain = std::clamp( grain, 1, count );
    const int taskCount = int( Detail::GetParallelTaskCount( ( count + grain - 1 ) / grain ) );
    const Vector<GroupSlice> slices =
        CutIntoSlices( groups, std::max( count / ( taskCount * cSlicesPerTask ), grain ) );
    const auto rights = ComponentAccessChecker::GetThreadRights();
    std::atomic<std::size_t> next = 0;
    const auto work = [&]( int /*task*/ )
    {
        const auto own = ComponentAccessChecker::GetThreadRights();
        ComponentAccessChecker::SetThreadRights( rights );
        for ( std::size_t index = next++; index < slices.size(); index = next++ )
            GetInlineExecutor().submit( [&] { function( slices[index] ); } ); // which reports what it throws
        ComponentAccessChecker::SetThreadRights( own );
    };
    if ( taskCount > 1 )
        parallel_for( 0, taskCount, work, GetDefaultTaskExecutor() );
    else
        work( 0 );
}

} // namespace Vorl
