#pragma once

#include <platform/desktop/Desktop.h>

#include <vorl/log/DeveloperBox.h>

namespace Vorl
{

/// Shows the program's windows to whoever sits at the machine, as long as it lives. A program that is to be played
/// makes one first of all:
///
///     int main()
///     {
///         const PlayersDesktop desktop;
///         return RunApplication( MakeUnique<Game>(), {} );
///     }
///
/// Where there is no display, all stays in memory. Developer's boxes are boxes on the screen, but for a program that
/// was started from a terminal.
class PlayersDesktop
{
public:
    PlayersDesktop();
    ~PlayersDesktop();

    bool IsThere() const { return m_session.IsOpen(); }

private:
    const Desktop::Session m_session;
    DeveloperBoxPresenter m_formerPresenter = nullptr;
};

} // namespace Vorl
