#pragma once

#include <cstdint>
#include <source_location>

namespace Vorl
{

/// Reports a call to the console platform that answered with a failure.
void CheckPlatformResult(
    std::int32_t result, const char* call, std::source_location location = std::source_location::current() );

} // namespace Vorl
