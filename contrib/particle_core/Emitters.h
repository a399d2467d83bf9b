#pragma once

#include <contrib/particle_core/ParticleEmitter.h>

namespace ParticleCore
{

class PointEmitter final : public Vorl::SelfAware<PointEmitter, ParticleEmitter>
{
public:
    static void Describe( Vorl::TypeBuilder<PointEmitter>& type );
};

/// Emits anywhere inside a box around its position.
class BoxEmitter final : public Vorl::SelfAware<BoxEmitter, ParticleEmitter>
{
public:
    static void Describe( Vorl::TypeBuilder<BoxEmitter>& type );

    Vector3 box{ 1, 1, 1 };

private:
    Vector3 drawOffset() const override;
};

/// Emits anywhere on a sphere around its position.
class SphereEmitter final : public Vorl::SelfAware<SphereEmitter, ParticleEmitter>
{
public:
    static void Describe( Vorl::TypeBuilder<SphereEmitter>& type );

    Range radius{ 1 };

private:
    Vector3 drawOffset() const override;
};

} // namespace ParticleCore
