#pragma once

#include <string>

namespace DataPage
{

/// All of `docs/data.md`, from the types that the program has been linked with.
std::string WritePage();

} // namespace DataPage
