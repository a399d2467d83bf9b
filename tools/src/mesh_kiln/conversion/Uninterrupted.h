#pragma once

#include <csignal>
#include <utility>

namespace MeshKiln
{

/// While it lives, nobody who loses patience ends the process half-way.
class Uninterrupted
{
public:
    Uninterrupted()
    {
        for ( auto& [signal, handler] : m_handlers )
            handler = std::signal( signal, SIG_IGN );
    }

    ~Uninterrupted()
    {
        for ( const auto& [signal, handler] : m_handlers )
            std::signal( signal, handler );
    }

private:
    std::pair<int, void ( * )( int )> m_handlers[3] = { { SIGHUP, {} }, { SIGINT, {} }, { SIGTERM, {} } };
};

} // namespace MeshKiln
