#pragma once

#include <memory>

namespace Vorl
{

struct PhysxReleaser
{
    void operator()( auto* object ) const { object->release(); }
};

/// Owns an actor or a controller, which has to go before its scene.
template<class T>
using PhysxPtr = std::unique_ptr<T, PhysxReleaser>;

} // namespace Vorl
