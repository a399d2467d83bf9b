#pragma once

#include <mutex>

#include <vorl/app/console/CmdParser.h>

namespace Vorl
{

/// Runs the commands by which developers and players change things while the program runs:
///
///     Console::Instance()->Execute( "set r_show_fps 1" );
///
/// Commands are added while static objects are constructed, or as long as their handler lives:
///
///     static const auto s_quit = Console::Instance()->AddCommand( "quit", &Quit );
class Console
{
public:
    static Console* Instance();

    /// Answers a handle for RemoveCommand. A command may have several handlers.
    std::uint64_t AddCommand( IdString name, CmdHandler handler );
    void RemoveCommand( std::uint64_t handle );

    /// Runs a line on the calling thread. What is wrong with it is logged, and answered with false.
    bool Execute( UtfStringView line );

private:
    std::mutex m_mutex;
    CmdParser m_parser;
};

} // namespace Vorl
