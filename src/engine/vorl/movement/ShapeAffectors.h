#pragma once

#include <vorl/movement/AffectorLambda.h>

namespace Vorl
{

/// Lets the entity's mesh glow in pulses, through its shader parameter "cGlowFactor". When the phase reaches
/// `time`, after `quantity` seconds, the glow is set to 1 and the affector is completed; so it is without a mesh.
class EmissiveBlinkAffector final : public SelfAware<EmissiveBlinkAffector, AffectorLambda>
{
public:
    float time = 0;
    float power = 0;
    std::uint16_t quantity = 1;
    float timer = 0; ///< the phase; a pulse takes 2

    void Update( World& world, Entity ent, float dt ) override;
    static void Describe( TypeBuilder<EmissiveBlinkAffector>& type );
};

/// Lets the entity's size swing around `min` and up to `max`, for as long as it has a transform.
class TransformScaleAffector final : public SelfAware<TransformScaleAffector, AffectorLambda>
{
public:
    float min = 0.9f;
    float max = 1.1f;
    float speed = 0.1f;
    float timer = 0; ///< the phase; a swing takes 2

    void Update( World& world, Entity ent, float dt ) override;
    static void Describe( TypeBuilder<TransformScaleAffector>& type );
};

} // namespace Vorl
