#include <platform/gpu/Work.h>

#include <stdexcept>
#include <utility>

#include <platform/gpu/Machine.h>

namespace Gpu
{

const Bound& Work::Get( std::string_view variable, std::optional<Stage> stage ) const
{
    std::vector lists{ &bindings };
    for ( const Record& record : records )
        lists.push_back( &record.bindings );
    for ( const std::vector<Bound>* list : lists )
        for ( const Bound& bound : *list )
            if ( bound.variable == variable && bound.stage == stage.value_or( bound.stage ) )
                return bound;
    throw std::out_of_range( "No program uses " + std::string( variable ) );
}

Recorder::Recorder()
{
    const std::lock_guard lock( GetMachine().mutex );
    GetMachine().recordedWork = &m_work;
}

Recorder::~Recorder()
{
    const std::lock_guard lock( GetMachine().mutex );
    GetMachine().recordedWork = nullptr;
}

std::vector<Work> Recorder::Take()
{
    GetMachine().Finish();
    const std::lock_guard lock( GetMachine().mutex );
    return std::exchange( m_work, {} );
}

} // namespace Gpu
