#include <vorl/log/DeveloperBox.h>

#include <atomic>

#include <vorl/log/DeveloperBoxContext.h>
#include <vorl/log/DeveloperBoxText.h>
#include <vorl/log/TerminalPrompt.h>
#include <vorl/report/Debugger.h>
#include <vorl/report/Message.h>

namespace Vorl
{

namespace
{

using enum DeveloperBoxAnswer;

constexpr DeveloperBoxButton cMessageButtons[] = { { "Ok", Continue } };
constexpr DeveloperBoxButton cAbortButtons[] = { { "Abort", Abort } };
constexpr DeveloperBoxButton cAssertionButtons[] = {
    { "Break", Break }, // left out without a debugger
    { "Ignore all", Continue, DeveloperBoxContext::cAlways },
    { "Ignore 5", Continue, 4 }, // this report was the first of the five
    { "Ignore 1", Continue },
    { "Abort", Abort },
};

std::span<const DeveloperBoxButton> GetButtons( DeveloperBoxKind kind )
{
    switch ( kind )
    {
    case DeveloperBoxKind::Assertion:
        return std::span( cAssertionButtons ).subspan( IsDebuggerAttached() ? 0 : 1 );
    case DeveloperBoxKind::Abort:
        return cAbortButtons;
    default:
        return cMessageButtons;
    }
}

constinit std::atomic<DeveloperBoxPresenter> g_presenter = &PromptOnTerminal;
constinit std::atomic<DeveloperBoxOwner> g_owner = nullptr;

bool CanShow( DeveloperBoxPresenter presenter )
{
    return presenter && ( presenter != &PromptOnTerminal || IsTerminalAtHand() );
}

/// The boxes that are open on this thread, one reported by what the other did.
constinit thread_local int t_depth = 0;
constexpr int cMaxDepth = 2;

struct DepthScope
{
    DepthScope() { ++t_depth; }

    ~DepthScope() { --t_depth; }
};

} // namespace

DeveloperBoxAnswer ShowAssertDialog(
    DeveloperBoxKind kind, const char* message, const char* trace, const char* location )
{
    const DepthScope depth;
    if ( t_depth > cMaxDepth )
        return Abort;
    const DeveloperBoxPresenter presenter = g_presenter;
    if ( !CanShow( presenter ) )
        return Continue;

    const DeveloperBoxOwner owner = g_owner;
    const char* title = owner ? owner( true ) : "";
    Message shownMessage;
    Message shownTrace;
    AppendDeveloperBoxText( shownMessage, message ? message : "" );
    AppendDeveloperBoxText( shownTrace, trace ? trace : "" );
    location = location ? location : "";

    const DeveloperBoxButton* pressed =
        presenter( { kind, title, location, shownMessage, shownTrace, GetButtons( kind ) } );
    if ( owner )
        owner( false );
    if ( !pressed )
        return Continue;
    if ( pressed->ignoreCount != 0 )
        GetDeveloperBoxContext()->SetIgnoreCount( location, pressed->ignoreCount );
    return pressed->answer;
}

bool CanShowDeveloperBox()
{
    return CanShow( g_presenter );
}

DeveloperBoxPresenter SetDeveloperBoxPresenter( DeveloperBoxPresenter presenter )
{
    return g_presenter.exchange( presenter );
}

void SetDeveloperBoxOwner( DeveloperBoxOwner owner )
{
    g_owner = owner;
}

} // namespace Vorl
