#pragma once

#include <string>

namespace DataPage
{

/// The chapter about materials and their programs.
std::string WriteMaterials();

} // namespace DataPage
