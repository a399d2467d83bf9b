#pragma once

#include <functional>
#include <optional>

#include <contrib/ogre/material/script/ScriptNode.h>

namespace Vorl
{

/// The text of a file that a script imports; nothing when there is none.
using ScriptReader = std::function<std::optional<std::string>( const std::string& file )>;

/// The blocks of a script that are not abstract. One that cannot be read as a whole throws, with its file and line;
/// lesser faults are reported. It takes OgreLock, but not while it reads imports.
std::vector<ScriptNode> ParseScript(
    const std::string& file, const std::string& text, const ScriptReader& readImport );

} // namespace Vorl
