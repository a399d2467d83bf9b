#pragma once

#include <functional>
#include <memory>

namespace Vorl
{

/// What a system can ask for while it is executed.
class SystemExecutor
{
public:
    /// The function is called at the end of a system that goes on.
    explicit SystemExecutor( std::function<void()> end )
        : m_end( std::move( end ) )
    {
    }

    SystemExecutor( const SystemExecutor& ) = delete;
    SystemExecutor& operator=( const SystemExecutor& ) = delete;

    /// The system counts as running until the last copy of the answer goes: it keeps its components, and those after
    /// it start then. No thread waits.
    ///
    ///     GetDefaultTaskExecutor().Submit( [this, running = executor.GoOn()] { Flush(); } );
    std::shared_ptr<void> GoOn()
    {
        if ( !m_running )
            m_running.reset( this, [end = m_end]( void* ) { end(); } );
        return m_running;
    }

    bool GoesOn() const { return m_running != nullptr; }

private:
    const std::function<void()> m_end;
    std::shared_ptr<void> m_running; ///< points to nothing that is used
};

} // namespace Vorl
