#include <vorl/action/CompositeOrder.h>

#include <algorithm>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

using Pairs = Vector<ActionMap::CompositePair>;
using Indices = Vector<std::size_t>;

/// For each composite those whose results it reads itself.
Vector<Indices> ListInputs( const Pairs& composites )
{
    Vector<Indices> inputs( composites.size() );
    for ( std::size_t reader = 0; reader < composites.size(); ++reader )
        if ( const CompositeAction* composite = composites[reader].compositeAction.get() )
            for ( const UtfString& name : composite->GetInputActions() )
                for ( std::size_t writer = 0; writer < composites.size(); ++writer )
                    if ( composites[writer].name == name )
                        inputs[reader].push_back( writer );
    return inputs;
}

/// Those that a composite reads, directly or through others.
FlatSet<std::size_t> FindAllInputs( const Vector<Indices>& inputs, std::size_t reader )
{
    FlatSet<std::size_t> found;
    for ( Indices open = inputs[reader]; !open.empty(); )
    {
        const std::size_t next = open.back();
        open.pop_back();
        if ( found.insert( next ).second )
            open.insert( open.end(), inputs[next].begin(), inputs[next].end() );
    }
    return found;
}

} // namespace

const Indices& CompositeOrder::Get( const Pairs& composites )
{
    if ( std::ranges::equal( m_known, composites, {}, {}, &ActionMap::CompositePair::compositeAction ) )
        return m_order;
    m_known.clear();
    m_order.clear();

    // With itself, a composite depends on more than each of its inputs does, unless they are in one ring.
    const Vector<Indices> inputs = ListInputs( composites );
    Indices weights;
    Message ring;
    for ( std::size_t index = 0; index < composites.size(); ++index )
    {
        FlatSet<std::size_t> all = FindAllInputs( inputs, index );
        if ( !all.insert( index ).second )
            ring.Append( " `", composites[index].name.View(), '`' );
        weights.push_back( all.size() );
        m_known.push_back( composites[index].compositeAction );
        if ( m_known.back() )
            m_order.push_back( index );
    }
    std::stable_sort( m_order.begin(), m_order.end(),
        [&]( std::size_t a, std::size_t b ) { return weights[a] < weights[b]; } );
    if ( !ring.View().empty() )
        Assert( Message( "Composite actions read each other in a ring:", ring.View() ) );
    return m_order;
}

} // namespace Vorl
