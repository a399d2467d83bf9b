#pragma once

#include <filesystem>
#include <functional>
#include <span>

#include <samples/game/code/Game.h>

#include "Damage.h"

/// The sample game; readers make its frames.
class FrameByFrameGame : public Yard::Game
{
public:
    using Game::Game;

    void ShowFrame()
    {
        while ( HandleMessage() )
            continue;
        RunFrame();
    }
};

/// What reads one kind of outside data. Whatever the bytes are, `read` has to return or to throw a std::exception.
struct Reader
{
    const char* name;
    std::function<std::vector<Sample>( FrameByFrameGame&, const std::filesystem::path& data )> makeSamples;
    std::function<void( FrameByFrameGame&, const Sample& )> read;
};

std::span<const Reader> GetReaders();
