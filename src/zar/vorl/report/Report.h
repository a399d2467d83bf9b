#pragma once

#include <source_location>

/// How every module says that something is wrong, and how it writes the log.
///
///     VORL_ASSERT( index < m_nodes.size() );                       // reported, then the program goes on
///     Assert( Message( "No tab with name: ", name ) );             // the same with a composed text
///     VORL_ABORT( "The save folder cannot be created" );           // reported, then the program ends
///     LogWithLocation( Message( "Loaded ", count, " files" ) );
///
/// The place of the call comes from the compiler. Nothing here takes memory from the engine's allocators,
/// so they report their own faults through it too.
namespace Vorl
{

/// The path below the source root without its extension, a colon and the line: "zar/vorl/base/Vector:129".
class LocationText
{
public:
    explicit LocationText( const std::source_location& location );

    const char* c_str() const { return m_text; }

private:
    char m_text[240];
};

/// Reports a failed condition or a fault that the caller survives.
void Assert( const char* condition, std::source_location location = std::source_location::current() );

/// Reports a fault that the program does not survive, and ends it.
[[noreturn]] void Abort( const char* message, bool showDialog = true,
    std::source_location location = std::source_location::current() );

/// Writes one line with time and place to standard output and the log file. It is there at once, so a program
/// that hangs or is killed leaves its last words.
void LogWithLocation( const char* message, std::source_location location = std::source_location::current() );

/// Writes one line with the time alone: for text that comes from libraries.
void LogWithoutLocation( const char* message );

/// Whether informational lines are wanted; asked before composing them.
bool IsLoggingEnabled();

#define VORL_ASSERT( condition )                                                                             \
    do                                                                                                       \
    {                                                                                                        \
        if ( !( condition ) ) [[unlikely]]                                                                   \
            ::Vorl::Assert( #condition );                                                                    \
    } while ( false )

#define VORL_ABORT( message ) ::Vorl::Abort( message )

/// One report as a listener sees it: the text without its "VORL_ASSERT( " or "VORL_ABORT( ".
struct Report
{
    enum class Kind
    {
        Line,
        Assertion,
        Abort
    };

    Kind kind;
    const char* text;
    const char* location; ///< empty for lines without one
};

/// Called for every line and report on the thread that makes it, before it is written.
using ReportListener = void ( * )( const Report& report, void* context );

/// Adds a listener for this process; tests and log windows use it. Removing waits for calls under way, so a
/// listener cannot remove one. What a listener reports itself is written, but not told to listeners.
void AddReportListener( ReportListener listener, void* context );
void RemoveReportListener( ReportListener listener, void* context );

/// What happens after an abort has been reported: by default the process ends as crashed, with the crash
/// handler's report where one is installed. The handler must not return; a test's handler throws.
using FatalHandler = void ( * )( const char* message );
FatalHandler SetFatalHandler( FatalHandler handler );

} // namespace Vorl
