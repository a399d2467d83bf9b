#include <vorl/log/TerminalPrompt.h>

#include <cstdio>
#include <cstdlib>
#include <mutex>

#include <unistd.h>

namespace Vorl
{

bool IsTerminalAtHand()
{
    // A program in the background would be stopped as soon as it reads.
    return isatty( STDIN_FILENO ) && isatty( STDERR_FILENO ) && tcgetpgrp( STDIN_FILENO ) == getpgrp();
}

const DeveloperBoxButton* PromptOnTerminal( const DeveloperBox& box )
{
    static constinit std::recursive_mutex terminal;
    const std::lock_guard lock( terminal );

    const std::pair<const char*, const char*> texts[] = { { "", box.title }, { "File: ", box.location },
        { "Message: ", box.message }, { "Trace:\n", box.trace } };
    for ( const auto& [label, text] : texts )
        if ( *text )
            std::fprintf( stderr, "%s%s\n", label, text );

    if ( box.buttons.size() == 1 )
        return &box.buttons.front();
    for ( ;; )
    {
        for ( std::size_t i = 0; i < box.buttons.size(); ++i )
            std::fprintf( stderr, "[%zu] %s  ", i + 1, box.buttons[i].text );
        char answer[16];
        if ( !std::fgets( answer, sizeof( answer ), stdin ) )
            return nullptr;
        const std::size_t number = std::strtoul( answer, nullptr, 10 );
        if ( number >= 1 && number <= box.buttons.size() )
            return &box.buttons[number - 1];
    }
}

} // namespace Vorl
