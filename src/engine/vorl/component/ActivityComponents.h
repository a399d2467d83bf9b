#pragma once

#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// Marks an entity that can be switched on and off.
struct ActivableComponent
{
};

/// One that is on, and how many want it so.
struct IsActiveComponent
{
    int counter = 0;

    static void Describe( TypeBuilder<IsActiveComponent>& type );
};

/// Marks an entity that can be seen.
struct IsVisibleComponent
{
};

} // namespace Vorl
