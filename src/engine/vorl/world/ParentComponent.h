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

    /// How many entities it hangs under, one through the other; 0 until the world has taken note of it.
    int depth = 0;

    static void Describe( TypeBuilder<ParentComponent>& type );
};

} // namespace Vorl
