#pragma once

#include <string>

namespace MeshKiln
{

/// Shows on a terminal what is being done, in place of what was shown before. Elsewhere it shows nothing.
void ShowProgress( const std::string& text );

/// Clears the line for what follows.
inline void EndProgress()
{
    ShowProgress( "" );
}

} // namespace MeshKiln
