#pragma once

#include <vorl/movement/AffectorLambda.h>

namespace Vorl
{

/// Drives the factor of the entity's light, and is completed when there is none.
class LightAffector : public AffectorLambda
{
public:
    float timer = 0;

    void Update( World& world, Entity ent, float dt ) final;

    /// The factor at the timer. A kind that has an end completes itself here.
    virtual float Evaluate() = 0;
};

/// Goes from one factor to another, and is completed with the first step beyond that.
class LightRampAffector : public LightAffector
{
public:
    float start = 1;
    float end = 1;
    float duration = 1;

    float Evaluate() final;

private:
    /// How far it has got when a part of the time has passed.
    virtual float Shape( float part ) const = 0;
};

class LightLinearAffector final : public SelfAware<LightLinearAffector, LightRampAffector>
{
public:
    static void Describe( TypeBuilder<LightLinearAffector>& type );

private:
    float Shape( float part ) const override { return part; }
};

class LightQuadraticAffector final : public SelfAware<LightQuadraticAffector, LightRampAffector>
{
public:
    static void Describe( TypeBuilder<LightQuadraticAffector>& type );

private:
    float Shape( float part ) const override { return part * part; }
};

/// Rises from 0 to 1, stays, and falls to 0. Before and after that the ramps go on below 0.
class LightFadeInOutAffector final : public SelfAware<LightFadeInOutAffector, LightAffector>
{
public:
    float fade_in_start = 0;
    float fade_in_end = 0.25f;
    float fade_out_start = 0.75f;
    float fade_out_end = 1;

    float Evaluate() override;
    static void Describe( TypeBuilder<LightFadeInOutAffector>& type );
};

/// Swings around 1 for ever.
class LightPulseAffector final : public SelfAware<LightPulseAffector, LightAffector>
{
public:
    float frequency = 1;
    float delta_power = 1;

    float Evaluate() override;
    static void Describe( TypeBuilder<LightPulseAffector>& type );
};

/// Flickers around a value for ever.
class LightPerlinAffector final : public SelfAware<LightPerlinAffector, LightAffector>
{
public:
    float const_value = 0;
    float persistance = 1;
    float frequency = 1;
    std::uint16_t steps = 1; ///< how often the noise is added, each time weighed by the persistance once more

    float Evaluate() override;
    static void Describe( TypeBuilder<LightPerlinAffector>& type );
};

} // namespace Vorl
