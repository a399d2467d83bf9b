#pragma once

#include <vorl/memory/SharedPtr.h>

namespace Vorl
{
class GraphicsScene;
class World;
} // namespace Vorl

namespace Yard
{

/// Gives a world all that acts on it. What its cameras see goes to the scene.
void AddSystems( Vorl::World& world, const Vorl::SharedPtr<Vorl::GraphicsScene>& scene );

} // namespace Yard
