#pragma once

#include <thread>

#include <vorl/application/WindowWin32.h>
#include <vorl/base/UtfString.h>
#include <vorl/report/Report.h>

namespace Vorl
{

/// Leaves a report in the folder "crash_info" of the user's folder when the program crashes: a text with the
/// cause and the stack, the log, and a picture of the screen. Crashes are aborts, exceptions that nobody
/// catches and the signals of faults. The process then ends as it would have without the handler.
///
/// A thread of its own writes the report, since the one that crashed can do next to nothing any more.
class CrashHandler
{
public:
    /// There is one at a time. The window stays where it is as long as the handler.
    CrashHandler( UtfStringView applicationTitle, const WindowWin32& window );
    ~CrashHandler();

    CrashHandler( const CrashHandler& ) = delete;
    CrashHandler& operator=( const CrashHandler& ) = delete;

    const UtfString& GetReportPath() const { return m_reportPath; }

private:
    void WaitForCrash();
    void WriteReport();

    const UtfString m_applicationTitle;
    const WindowWin32& m_window;
    UtfString m_basePath; ///< of this run's files, without an extension
    UtfString m_reportPath;
    FatalHandler m_previousFatalHandler;
    std::terminate_handler m_previousTerminateHandler;
    std::thread m_thread;
};

/// Where the report of a crash will be; further files about it go beside it. There must be a handler.
UtfString GetCrashDumpPath();

} // namespace Vorl
