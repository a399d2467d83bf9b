#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/entity/Entity.h>

namespace Vorl
{

/// What an entity hangs under. It is changed through the world, which keeps account of the other direction.
struct ParentComponent
{
    Entity parent;
    UtfString attachment; ///< the bone of the parent's skeleton; empty for the parent itself

    // Kept by the world.
    int depth = 0; ///< more than that of the parent
    int place = 0; ///< more than that of the parent's children that were attached before

    static void Describe( TypeBuilder<ParentComponent>& type );
};

} // namespace Vorl
