#include <vorl/log/DeveloperBox.h>
#include <vorl/log/LogFile.h>
#include <vorl/log/LogStats.h>
#include <vorl/report/Debugger.h>
#include <vorl/report/Message.h>
#include <vorl/report/ReportOutlet.h>
#include <vorl/report/StackTrace.h>

// What the log does with every line and report.

namespace Vorl
{

static void Write( std::string_view line, const std::source_location* location )
{
    WriteToLogFile( line );
    GetLogStats()->Add( location ? *location : std::source_location(), line.size() );
}

static bool AskDeveloper( const Report& report )
{
    const bool isAbort = report.kind == Report::Kind::Abort;
    if ( !CanShowDeveloperBox() ||
         ( isAbort ? !IsCrashDialogEnabled() : IsAssertDialogSuppressed( report.location ) ) )
        return false;
    Message trace;
    CaptureStackTrace( trace );
    const DeveloperBoxAnswer answer =
        ShowAssertDialog( isAbort ? DeveloperBoxKind::Abort : DeveloperBoxKind::Assertion, report.text, trace,
            report.location );
    if ( answer == DeveloperBoxAnswer::Break )
        BreakIntoDebugger();
    return answer == DeveloperBoxAnswer::Abort;
}

/// Before static objects, which are constructed without a priority.
[[gnu::constructor( 101 )]] static void FileOutlet()
{
    static constexpr ReportOutlet cOutlet{ &Write, &AskDeveloper };
    SetReportOutlet( cOutlet );
}

} // namespace Vorl
