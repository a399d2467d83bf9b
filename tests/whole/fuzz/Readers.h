#pragma once

#include <filesystem>
#include <functional>
#include <span>

#include "Damage.h"

namespace Yard
{
class Game;
}

/// What reads one kind of outside data. Whatever the bytes are, `read` has to return or to throw a std::exception.
struct Reader
{
    const char* name;
    std::function<std::vector<Sample>( Yard::Game&, const std::filesystem::path& data )> makeSamples;
    std::function<void( Yard::Game&, const Sample& )> read;
};

std::span<const Reader> GetReaders();
