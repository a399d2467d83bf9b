#pragma once

namespace Vorl
{

/// Whether the process runs as an installed application package. Then the console platform serves its users,
/// otherwise Steam does.
bool IsPackaged();

} // namespace Vorl
