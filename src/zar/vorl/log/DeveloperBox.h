#pragma once

#include <cstdint>
#include <span>

/// The box that shows a report to a developer and asks what to do. Assert and Abort show it by themselves;
/// other code that has something to show or ask calls ShowAssertDialog.
///
/// How it looks is up to the presenter. The one from the start asks on the terminal that the program runs in;
/// where there is none, every box is answered "continue" at once.
namespace Vorl
{

enum class DeveloperBoxKind
{
    Message = 0,
    Abort = 1,
    Assertion = 2
};

enum class DeveloperBoxAnswer
{
    Break = 0, ///< into the debugger; BreakIntoDebugger does it
    Abort = 1,
    Continue = 2
};

/// Texts that are not known are empty. `trace` is a stack trace or other details.
DeveloperBoxAnswer ShowAssertDialog(
    DeveloperBoxKind kind, const char* message, const char* trace, const char* location );

/// Whether anybody would see a box. Asked before the work of composing its texts.
bool CanShowDeveloperBox();

/// The settings "show_assert_dialog" and "show_crash_dialog". The first also counts the reports that the
/// developer wants to skip at this place.
bool IsAssertDialogSuppressed( const char* location );
bool IsCrashDialogEnabled();

struct DeveloperBoxButton
{
    const char* text;
    DeveloperBoxAnswer answer;
    std::int32_t ignoreCount = 0; ///< how many further reports of the same place are skipped
};

/// What a presenter has to show. Every text may be empty; lines end with "\r\n".
struct DeveloperBox
{
    DeveloperBoxKind kind;
    const char* title;
    const char* location;
    const char* message;
    const char* trace;
    std::span<const DeveloperBoxButton> buttons;
};

/// Shows a box on the calling thread until a button is pressed, and returns that one; null when it cannot.
using DeveloperBoxPresenter = const DeveloperBoxButton* (*)( const DeveloperBox& box );

/// Returns the former presenter. With null nothing is shown.
DeveloperBoxPresenter SetDeveloperBoxPresenter( DeveloperBoxPresenter presenter );

/// Called before a box is shown, and again when it is gone. The application returns the title that its boxes bear, and
/// keeps a full-screen window minimised that would hide them.
using DeveloperBoxOwner = const char* (*)( bool isOpen );
void SetDeveloperBoxOwner( DeveloperBoxOwner owner );

} // namespace Vorl
