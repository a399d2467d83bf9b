#pragma once

#include <string_view>

#include <vorl/report/Report.h>

namespace Vorl
{

/// Where lines and reports go beside standard output and the listeners. The module `log` has it from before the
/// first static object is constructed, since those report too.
struct ReportOutlet
{
    /// Takes a line as it was written; without a place, `location` is null.
    void ( *write )( std::string_view line, const std::source_location* location );

    /// Shows an assertion or an abort to the developer. True when the program is to end for it.
    bool ( *ask )( const Report& report );
};

/// The outlet must never be destroyed.
void SetReportOutlet( const ReportOutlet& outlet );

/// Null in a program without one.
const ReportOutlet* GetReportOutlet();

} // namespace Vorl
