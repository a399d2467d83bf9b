#pragma once

#include <cstddef>
#include <new>

namespace Vorl
{

/// The process's T, which is never destroyed, because static destructors report and log too. It takes no
/// memory from the engine's allocators, so that they can use it as well.
template<class T>
T* GetImmortal()
{
    alignas( T ) static std::byte memory[sizeof( T )];
    static T* const object = ::new ( memory ) T;
    return object;
}

} // namespace Vorl
