// game [dx11|dx12] [--headless [SECONDS [PICTURE.png]]]
//
// Opens the menu and waits for its player. Without a display nobody can play: --headless presses "Play" itself, ends
// after some seconds, and keeps what the window shows then.

#include <algorithm>
#include <cstdlib>
#include <iostream>

#include <samples/game/code/Game.h>
#include <samples/game/code/Screenshot.h>
#include <vorl/desktop/PlayersDesktop.h>

using namespace Vorl;

namespace
{

struct Options
{
    UtfString renderSystem = "dx11";
    bool headless = false;
    float seconds = 3;
    const char* picture = nullptr;
};

/// Nothing when they make no sense.
Optional<Options> ReadOptions( std::span<char* const> arguments )
{
    Options options;
    auto next = arguments.begin();
    const auto take = [&]( auto fits )
    { return next != arguments.end() && fits( UtfStringView( *next ) ) ? *next++ : nullptr; };
    if ( const char* name = take( []( UtfStringView word ) { return word == "dx11" || word == "dx12"; } ) )
        options.renderSystem = name;
    options.headless = take( []( UtfStringView word ) { return word == "--headless"; } );
    if ( const char* seconds = options.headless ? take( []( UtfStringView ) { return true; } ) : nullptr )
    {
        char* rest = nullptr;
        options.seconds = std::strtof( seconds, &rest );
        if ( *rest || !( options.seconds > 0 ) )
            return std::nullopt;
        options.picture = take( []( UtfStringView ) { return true; } );
    }
    return next == arguments.end() ? Optional<Options>( options ) : std::nullopt;
}

class Demonstration final : public Yard::Game
{
public:
    Demonstration( Yard::GameOptions gameOptions, const Options& options )
        : Game( std::move( gameOptions ) )
        , m_secondsLeft( options.seconds )
        , m_picture( options.picture )
    {
    }

private:
    void Work() override
    {
        Game::Work();
        if ( !Play() )
            RequestExit( EXIT_FAILURE );
    }

    void OnFrame( float seconds ) override
    {
        Game::OnFrame( seconds );
        if ( ( m_secondsLeft -= seconds ) > 0 )
            return;
        const bool isKept = !m_picture || Yard::SaveScreenshot( GetWindow(), m_picture );
        RequestExit( isKept ? EXIT_SUCCESS : EXIT_FAILURE );
    }

    float m_secondsLeft;
    const char* const m_picture;
};

} // namespace

int main( int count, char** arguments )
{
    const Optional<Options> options = ReadOptions( { arguments + 1, arguments + count } );
    if ( !options )
    {
        std::cerr << "Usage: game [dx11|dx12] [--headless [SECONDS [PICTURE.png]]]\n";
        return EXIT_FAILURE;
    }
    const Yard::GameOptions gameOptions{ GAME_DATA, { options->renderSystem } };
    if ( options->headless )
        return RunApplication( MakeUnique<Demonstration>( gameOptions, *options ), {} );

    const PlayersDesktop desktop;
    if ( !desktop.IsThere() )
    {
        std::cerr
            << "There is no display to play on. For a picture all the same: game --headless 3 yard.png\n";
        return EXIT_FAILURE;
    }
    return RunApplication( MakeUnique<Yard::Game>( gameOptions ), {} );
}
