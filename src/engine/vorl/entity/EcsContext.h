#pragma once

#include <vorl/base/UnorderedMap.h>
#include <vorl/reflection/TypeInstanceHolder.h>

namespace Vorl
{

/// Values of any type that go with a store, at most one equal to another.
struct EcsContext
{
    UnorderedSet<TypeInstanceHolder> m_variableSet;

    static void Describe( TypeBuilder<EcsContext>& type );
};

} // namespace Vorl
