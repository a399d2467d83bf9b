#pragma once

#include <functional>

#include <vorl/entity/DefaultEcsGroup.h>

namespace Vorl
{

class Ecs;

/// Some entities of a storage group: those with the slots from `first` to before `last`.
struct GroupSlice
{
    DefaultEcsGroup* group;
    int first;
    int last;

    /// As DefaultEcsGroup::ForEach.
    template<class... Components, class Function>
    void ForEach( const Function& function ) const
    {
        const int perPage = group->GetEntitiesPerPage();
        for ( int page = ( last - 1 ) / perPage; page >= first / perPage; --page )
            group->VisitPages<Components...>( page, page + 1,
                [&]( int count, const Entity* entities, Components*... components )
                {
                    const int firstRow = std::max( first - page * perPage, 0 );
                    for ( int row = std::min( last - page * perPage, count ) - 1; row >= firstRow; --row )
                        function( entities[row], components[row]... );
                } );
    }
};

/// Cuts the entities that have the components into slices, has the workers call the function with each under
/// the rights of the calling thread, and returns when that is done. No more than `grain` entities are left to
/// the calling thread. What the function throws is reported, and ends its slice. See World::VisitParallel.
void VisitSlicesParallel( const Ecs& store, const ComponentMask& components, int grain,
    const std::function<void( const GroupSlice& )>& function );

} // namespace Vorl
