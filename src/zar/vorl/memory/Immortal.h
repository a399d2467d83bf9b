#pragma once

#include <vorl/memory/Undestroyed.h>

namespace Vorl
{

/// The process's T, which is never destroyed, because static destructors report and log too. It takes no
/// memory from the engine's allocators, so that they can use it as well.
template<class T>
T* GetImmortal()
{
    static Undestroyed<T> immortal;
    return &immortal.object;
}

} // namespace Vorl
