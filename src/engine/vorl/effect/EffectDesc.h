#pragma once

#include <vorl/base/IdString.h>
#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>
#include <vorl/math/Transform.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/reflection/SelfAwareType.h>

/// What an entity shows besides itself, as its blueprint says it. EffectSystem brings it about.
///
///     EffectDesc
///     {
///         Effect
///         {
///             blueprint "flame"
///             offset "0 1 0"
///         }
///         EffectGroup
///         {
///             group "doused"
///             Effects
///             {
///                 Effect
///                 {
///                     blueprint "steam"
///                 }
///             }
///         }
///     }
namespace Vorl
{

/// A node in the tree of an EffectDesc.
class EffectBase : public SelfAware<EffectBase>
{
public:
    enum class Kind : std::int32_t
    {
        Base,
        Effect,
        Group,
        Random,
        BaseBlueprints
    };

    EffectBase() = default;

    Kind GetKind() const { return m_kind; }

    static void Describe( TypeBuilder<EffectBase>& type );

protected:
    explicit EffectBase( Kind kind )
        : m_kind( kind )
    {
    }

private:
    Kind m_kind = Kind::Base;
};

/// One entity, made from a blueprint at a place that is relative to its owner or to a bone of it.
struct Effect final : SelfAware<Effect, EffectBase>
{
    Effect()
        : SelfAware( Kind::Effect )
    {
    }

    IdString blueprint;
    IdString bone;
    Math::Vector3 offset;
    Math::Quaternion orientation;
    Math::Vector3 scale{ 1 };
    float delay = 0;        ///< in seconds
    float random_delay = 0; ///< up to so many more
    bool always_up = false; ///< its Y axis stays upright however the owner turns
    bool spawn = false;     ///< if it starts with its owner, it is left in the world and not attached

    Math::Transform GetTransform() const { return { orientation, offset, scale }; }

    static void Describe( TypeBuilder<Effect>& type );
};

/// Effects that belong together. A group with a name waits for a request of that name, wherever it stands.
struct EffectGroup final : SelfAware<EffectGroup, EffectBase>
{
    EffectGroup()
        : SelfAware( Kind::Group )
    {
    }

    bool enabled = true; ///< otherwise it is passed over with all that is in it
    IdString group;
    Vector<SharedPtr<EffectBase>> effects;

    static void Describe( TypeBuilder<EffectGroup>& type );
};

/// One of several effects, drawn anew each time.
struct EffectRandom final : SelfAware<EffectRandom, EffectBase>
{
    EffectRandom()
        : SelfAware( Kind::Random )
    {
    }

    Vector<Effect> effects;

    static void Describe( TypeBuilder<EffectRandom>& type );
};

/// Stands for what the EffectDescs of other blueprints hold. One that is named several times counts once.
struct EffectBaseBlueprints final : SelfAware<EffectBaseBlueprints, EffectBase>
{
    EffectBaseBlueprints()
        : SelfAware( Kind::BaseBlueprints )
    {
    }

    Vector<UtfString> base_blueprints;

    static void Describe( TypeBuilder<EffectBaseBlueprints>& type );
};

/// The component. What stands outside a named group starts with the entity. Copies share the tree.
struct EffectDesc
{
    Vector<SharedPtr<EffectBase>> effects;

    static void Describe( TypeBuilder<EffectDesc>& type );
};

} // namespace Vorl
