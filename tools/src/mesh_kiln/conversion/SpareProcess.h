#pragma once

#include <functional>

namespace MeshKiln
{

/// What is added to the number of the signal that ended a process.
inline constexpr int KilledStatus = 128;

/// Runs work in a copy of this process, which may crash or hang without harm. Answers its exit status, or from
/// KilledStatus on the signal that ended it. Call it before the first thread is started.
int RunInSpareProcess( const std::function<int()>& work );

} // namespace MeshKiln
