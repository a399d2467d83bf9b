#pragma once

#include <csignal>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <string>
#include <vector>

#include <sys/wait.h>
#include <unistd.h>

#include "TemporaryFolder.h"

/// A display that nobody sees, with a user whom the test directs:
///
///     const VirtualDisplay display; // before anything asks for one
///     display.Do( "key Return" );
class VirtualDisplay
{
public:
    static constexpr int cWidth = 1280;
    static constexpr int cHeight = 800;

    VirtualDisplay()
    {
        int ends[2];
        if ( pipe( ends ) != 0 )
            std::abort();
        m_server = fork();
        if ( m_server == 0 )
        {
            const std::string end = std::to_string( ends[1] );
            const std::string screen = std::to_string( cWidth ) + 'x' + std::to_string( cHeight ) + "x24";
            const std::string folder = m_folder / "";
            execlp( "Xvfb", "Xvfb", "-displayfd", end.c_str(), "-screen", "0", screen.c_str(), "-fbdir",
                folder.c_str(), "-noreset", "-nolisten", "tcp", static_cast<char*>( nullptr ) );
            _exit( 127 );
        }
        close( ends[1] );
        char number[16] = "";
        std::size_t length = 0;
        while ( length + 1 < sizeof( number ) && read( ends[0], number + length, 1 ) == 1 &&
                number[length] != '\n' )
            ++length;
        number[length] = 0;
        close( ends[0] );
        setenv( "DISPLAY", ( std::string( ":" ) + number ).c_str(), true );
        setenv( "SDL_VIDEODRIVER", "x11", true );
    }

    VirtualDisplay( const VirtualDisplay& ) = delete;

    ~VirtualDisplay()
    {
        kill( m_server, SIGTERM );
        waitpid( m_server, nullptr, 0 );
    }

    /// What xdotool understands, such as "keydown w" or "mousemove 100 100 click 1".
    bool Do( const std::string& action ) const { return std::system( ( "xdotool " + action ).c_str() ) == 0; }

    /// All that is on the screen, row by row from the top, each pixel 0xRRGGBB.
    std::vector<std::uint32_t> Read() const
    {
        // A dump of the window system: big-endian numbers, of which the first is the header's size and the twentieth
        // the number of colours, each of them 12 bytes long; then the pixels.
        std::ifstream file( m_folder / "Xvfb_screen0", std::ios::binary );
        std::uint32_t header[25];
        file.read( reinterpret_cast<char*>( header ), sizeof( header ) );
        file.seekg( __builtin_bswap32( header[0] ) + 12 * __builtin_bswap32( header[19] ) );
        std::vector<std::uint32_t> pixels( std::size_t( cWidth ) * cHeight );
        file.read( reinterpret_cast<char*>( pixels.data() ), std::streamsize( pixels.size() * 4 ) );
        for ( std::uint32_t& pixel : pixels )
            pixel &= 0xFFFFFF;
        return pixels;
    }

private:
    const TemporaryFolder m_folder;
    pid_t m_server;
};
