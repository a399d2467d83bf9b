#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// The animations that an entity starts with.
struct AnimationDesc
{
    struct Anim
    {
        UtfString animName;
        bool animLoop = true;
        float animTime = 0;
        float animFactor = 1;

        static void Describe( TypeBuilder<Anim>& type );
    };

    Vector<Anim> animations;

    static void Describe( TypeBuilder<AnimationDesc>& type );
};

} // namespace Vorl
