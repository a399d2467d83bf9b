#pragma once

#include <functional>
#include <optional>

namespace MeshKiln
{

/// Runs work in a copy of this process, which may crash or hang without harm. Answers its exit status, or
/// nothing when a signal ended it. Call it before the first thread is started.
std::optional<int> RunInSpareProcess( const std::function<int()>& work );

} // namespace MeshKiln
