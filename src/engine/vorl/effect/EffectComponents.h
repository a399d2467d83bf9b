#pragma once

#include <vorl/base/StringHash.h>
#include <vorl/base/Vector.h>
#include <vorl/entity/Entity.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// A living effect, with what requests find it by.
struct EffectInstance
{
    Entity entity;
    StringHash blueprint;
    StringHash attachment; ///< the bone
    StringHash group;
    bool always_up = false;

    static void Describe( TypeBuilder<EffectInstance>& type );
};

/// The living effects of an entity, attached or left in the world; EffectSystem keeps the list. An entity that
/// comes with this component, as loaded ones do, starts nothing anew. Copies of an entity start their own.
struct EffectComponent
{
    Vector<EffectInstance> effects;
    bool hasMetDescription = false; ///< in this run; another one that comes replaces that. Not stored

    static void Describe( TypeBuilder<EffectComponent>& type );
};

/// Leads from an effect back to the entity that started it, which an effect left in the world may outlive.
struct EffectReferenceComponent
{
    Entity owner;

    static void Describe( TypeBuilder<EffectReferenceComponent>& type );
};

} // namespace Vorl
