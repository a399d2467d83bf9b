#pragma once

#include <vorl/movement/FloatInterpolator.h>
#include <vorl/movement/SimpleMovement.h>

namespace Vorl
{

/// Rises by a height in the world and sinks back, again and again. The duration is that of one way.
class SimpleUpDownMovement final : public SelfAware<SimpleUpDownMovement, SimpleMovement>
{
public:
    explicit SimpleUpDownMovement(
        float height = 0, float duration = 0, Interpolation mode = Interpolation::Linear )
        : interpolator( 0, height, duration, mode )
    {
    }

    FloatInterpolator interpolator;

    void Move( World& world, Entity ent, TransformComponent& transform, float dt ) override;
    static void Describe( TypeBuilder<SimpleUpDownMovement>& type );

private:
    bool FailsWithoutTransform() const override { return true; }
};

} // namespace Vorl
