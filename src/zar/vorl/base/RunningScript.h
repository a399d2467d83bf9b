#pragma once

#include <vorl/base/IdString.h>

namespace Vorl
{

/// Says that a script runs on this thread for as long as the object lives. Failure reports name the scripts
/// of their thread.
class RunningScript
{
public:
    explicit RunningScript( IdString name );
    ~RunningScript();

    RunningScript( const RunningScript& ) = delete;
    RunningScript& operator=( const RunningScript& ) = delete;

    IdString GetName() const { return m_name; }

    /// The script that called this one, or null.
    const RunningScript* GetCaller() const { return m_caller; }

    /// The innermost script of the calling thread, or null.
    static const RunningScript* GetInnermost();

    /// The name of the script that was started last, on whatever thread.
    static const char* GetLastStarted();

private:
    const IdString m_name;
    const RunningScript* const m_caller;
};

} // namespace Vorl
