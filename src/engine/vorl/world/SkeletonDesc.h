#pragma once

#include <vorl/base/IdString.h>
#include <vorl/base/Vector.h>
#include <vorl/math/Transform.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// The skeleton of an entity, and where some of its bones are.
struct SkeletonDesc
{
    struct BoneTransform
    {
        std::int16_t bone_handle = 0;
        Math::Transform transform;

        static void Describe( TypeBuilder<BoneTransform>& type );
    };

    Vector<BoneTransform> bone_transforms;
    IdString name;

    static void Describe( TypeBuilder<SkeletonDesc>& type );
};

} // namespace Vorl
