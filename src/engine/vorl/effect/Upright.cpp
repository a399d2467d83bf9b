#include <vorl/effect/Upright.h>

#include <algorithm>

#include <vorl/effect/EffectComponents.h>
#include <vorl/world/ParentComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

Math::Quaternion GetUpright( const Math::Quaternion& orientation )
{
    const Math::Quaternion aboutY( orientation.w, 0, orientation.y, 0 );
    constexpr float cUpsideDown = 1e-4f; // which is equally far from all of them
    return aboutY.Length() > cUpsideDown ? aboutY.Normalized() : Math::Quaternion();
}

void TurnUpright( World& world, Entity ent )
{
    world.UpdateWorldTransform( ent );
    TransformComponent* const transform = world.GetComponent<TransformComponent>( ent );
    if ( !transform )
        return;
    const Math::Quaternion now = transform->world.orientation;
    constexpr float cNoTilt = 1e-6f; // so that rounding does not turn what stands still
    if ( std::abs( now.x ) + std::abs( now.z ) < cNoTilt )
        return;
    Math::Quaternion& local = transform->local.orientation;
    local = ( local * now.Conjugate() * GetUpright( now ) ).Normalized();

    world.UpdateWorldTransform( ent );
    Vector<Entity> below;
    world.GetChildEntities( ent, below, true );
    for ( const Entity child : below )
        world.UpdateWorldTransform( child );
}

void TurnEffectsUpright( World& world )
{
    SmallVector<std::pair<int, Entity>, 64> byDepth;
    world.Visit<const EffectComponent>(
        [&]( Entity, const EffectComponent& owner )
        {
            for ( const EffectInstance& effect : owner.effects )
                if ( effect.always_up )
                    if ( const auto* const link = world.GetComponent<const ParentComponent>( effect.entity ) )
                        byDepth.emplace_back( link->depth, effect.entity );
        } );
    std::ranges::sort( byDepth ); // turning one tilts those below it
    for ( const auto& [depth, ent] : byDepth )
        TurnUpright( world, ent );
}

} // namespace Vorl
