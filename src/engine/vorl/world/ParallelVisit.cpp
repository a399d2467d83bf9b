#include <vorl/world/ParallelVisit.h>

#include <vorl/entity/Ecs.h>
#include <vorl/world/RunInParallel.h>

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
    const int taskCount = GetParallelThreadCount( ( count + grain - 1 ) / grain );
    const Vector<GroupSlice> slices =
        CutIntoSlices( groups, std::max( count / ( taskCount * cSlicesPerTask ), grain ) );
    RunInParallel(
        slices.size(), [&]( std::size_t index ) { function( slices[index] ); }, taskCount );
}

} // namespace Vorl
