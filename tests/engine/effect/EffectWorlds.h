#pragma once

#include <string>
#include <vector>

#include <support/Unfold.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/effect/EffectComponents.h>
#include <vorl/world/World.h>

namespace Vorl
{

/// Files for the resource manager, which is the process's own: each test needs names of its own.
using Files = std::vector<std::pair<std::string, std::string>>;

void AddFiles( const Files& files );

/// Blueprints by their names and components. In these, ";" stands for the end of a line, and braces need none.
void AddBlueprints( Files blueprints );

/// Lets a world go on in another one as in a later run, by way of text or bytes.
void SaveAndLoad( World& saved, World& loaded, bool asText );

/// The living entities of a blueprint.
std::vector<Entity> FindAll( const World& world, UtfStringView blueprint );

/// Those that effects and fades need.
void AddEffectSystems( World& world );

/// The logic clock goes along.
void RunFrames( World& world, int frames, float step = 0.125f );

} // namespace Vorl
