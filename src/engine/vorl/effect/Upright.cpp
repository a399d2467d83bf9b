#include <vorl/effect/Upright.h>

#include <algorithm>
#include <mutex>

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

static bool Leans( const Math::Transform& place )
{
    constexpr float cNoTilt = 1e-6f; // so that rounding does not turn what stands still
    return !( std::abs( place.orientation.x ) + std::abs( place.orientation.z ) < cNoTilt );
}

void TurnUpright( World& world, Entity ent )
{
    world.UpdateWorldTransform( ent );
    TransformComponent* const transform = world.GetComponent<TransformComponent>( ent );
    if ( !transform || !Leans( transform->world ) )
        return;
    const Math::Quaternion now = transform->world.orientation;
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
    std::mutex mutex; // guards the list
    SmallVector<std::pair<int, Entity>, 64> leaningByDepth;
    world.VisitParallel<const EffectComponent>(
        [&]( Entity, const EffectComponent& owner )
        {
            for ( const EffectInstance& effect : owner.effects )
            {
                if ( !effect.always_up )
                    continue;
                const auto [transform, link] =
                    world.GetComponents<const TransformComponent, const ParentComponent>( effect.entity );
                if ( !transform || !link || !Leans( transform->world ) )
                    continue;
                const std::lock_guard lock( mutex );
                leaningByDepth.emplace_back( link->depth, effect.entity );
            }
        } );
    std::ranges::sort( leaningByDepth ); // turning one tilts those below it
    for ( const auto& [depth, ent] : leaningByDepth )
        TurnUpright( world, ent );
}

} // namespace Vorl
