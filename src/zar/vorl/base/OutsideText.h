#pragma once

#include <source_location>

#include <vorl/base/UtfString.h>
#include <vorl/report/Message.h>

/// What viewers, other players and platforms send is data: it must steer neither a terminal nor a chat server.

namespace Vorl
{

/// Without the characters below the space, and those from 0x7F to 0x9F.
UtfString WithoutControlCharacters( UtfStringView text );

/// Logs a line without its control characters, if informational lines are wanted.
void LogInfo( const char* line, std::source_location location = std::source_location::current() );

} // namespace Vorl
