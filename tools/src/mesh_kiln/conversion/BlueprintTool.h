#pragma once

#include <string>
#include <vector>

namespace MeshKiln
{

/// Starts the model editor, which makes a blueprint for the given mesh files, and does not wait for it. Throws
/// std::runtime_error with a sentence when it cannot be started.
void StartBlueprintTool( const std::vector<std::string>& meshFiles );

} // namespace MeshKiln
