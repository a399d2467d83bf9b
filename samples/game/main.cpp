// game [dx11|dx12] [SECONDS] [PICTURE.png]
//
// Nobody can reach a window that exists only in memory, so this presses "Play" itself and ends after some seconds. What
// the window shows then can be kept.

#include <cstdlib>
#include <iostream>

#include <samples/game/code/Game.h>
#include <samples/game/code/Screenshot.h>

using namespace Vorl;

namespace
{

class Demonstration final : public Yard::Game
{
public:
    Demonstration( Yard::GameOptions options, float seconds, const char* picture )
        : Game( std::move( options ) )
        , m_secondsLeft( seconds )
        , m_picture( picture )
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
    const UtfString renderSystem = count > 1 ? arguments[1] : "dx11";
    char* rest = nullptr;
    const float seconds = count > 2 ? std::strtof( arguments[2], &rest ) : 3;
    if ( count > 4 || ( renderSystem != "dx11" && renderSystem != "dx12" ) || !( seconds > 0 ) ||
         ( rest && *rest ) )
    {
        std::cerr << "Usage: game [dx11|dx12] [SECONDS] [PICTURE.png]\n";
        return EXIT_FAILURE;
    }
    return RunApplication( MakeUnique<Demonstration>( Yard::GameOptions{ GAME_DATA, { renderSystem } },
                               seconds, count > 3 ? arguments[3] : nullptr ),
        {} );
}
