#pragma once

#include <vorl/base/IdString.h>
#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// A blueprint among others.
struct Blueprint
{
    IdString blueprint;

    static void Describe( TypeBuilder<Blueprint>& type );
};

/// The blueprint that a description stands for.
struct BlueprintDesc
{
    UtfString blueprint;

    static void Describe( TypeBuilder<BlueprintDesc>& type );
};

/// The blueprints that a game chooses one from.
struct RandomBlueprintDesc
{
    Vector<Blueprint> blueprints;

    static void Describe( TypeBuilder<RandomBlueprintDesc>& type );
};

/// Marks an entity that came from such a choice.
struct RandomBlueprintComponent
{
};

/// Where a game lets entities of a blueprint appear.
struct SpawnPointComponent
{
    IdString blueprint = "";
    bool disabled = false;

    static void Describe( TypeBuilder<SpawnPointComponent>& type );
};

} // namespace Vorl
