#pragma once

#include <csignal>
#include <cstdlib>

#include <SDL.h>
#include <sys/wait.h>
#include <unistd.h>

#include "VirtualDisplay.h"

/// Another program, whose window stands at the right edge of the display. It has to be started before the test's own
/// windows and threads.
class OtherProgram
{
public:
    static constexpr int cWidth = 200;

    explicit OtherProgram( const VirtualDisplay& display )
        : m_display( display )
        , m_process( fork() )
    {
        if ( m_process != 0 )
            return;
        SDL_SetHint( SDL_HINT_NO_SIGNAL_HANDLERS, "1" );
        SDL_Init( SDL_INIT_VIDEO );
        SDL_CreateWindow( "Other", VirtualDisplay::cWidth - cWidth, 0, cWidth, VirtualDisplay::cHeight,
            SDL_WINDOW_BORDERLESS );
        for ( SDL_Event event; SDL_WaitEvent( &event ); )
            ;
        _exit( EXIT_FAILURE );
    }

    OtherProgram( const OtherProgram& ) = delete;

    ~OtherProgram()
    {
        kill( m_process, SIGTERM );
        waitpid( m_process, nullptr, 0 );
    }

    bool ComeToFront() const
    {
        return m_display.Do( "search --sync --onlyvisible --name '^Other$' windowfocus --sync" );
    }

private:
    const VirtualDisplay& m_display;
    const pid_t m_process;
};
