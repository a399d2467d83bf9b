#pragma once

#include <random>
#include <string>
#include <vector>

/// A file of outside data, under the name that its reader knows.
struct Sample
{
    std::string name;
    std::string bytes;
};

using Chance = std::minstd_rand;

/// One of the samples with some damage: bytes and numbers changed, words and pieces exchanged, doubled or lost. The
/// same chance gives the same damage.
Sample Damage( const std::vector<Sample>& samples, Chance chance );
