#include <vorl/effect/Upright.h>

#include <algorithm>
#include <mutex>

#include <vorl/effect/EffectComponents.h>
#include <vorl/world/ParentComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

/// How it is turned, as seen: what is mirrored in Y stands on its head.
static Math::Quaternion GetSeen( const Math::Quaternion& orientation, const Math::Vector3& scale )
{
    constexpr Math::Quaternion cHalfTurn( 0, 1, 0, 0 );
    return scale.y < 0 ? orientation * cHalfTurn : orientation;
}

Math::Quaternion GetUpright( const Math::Transform& place )
{
    const Math::Quaternion seen = GetSeen( place.orientation, place.scale );
    const Math::Quaternion aboutY( seen.w, 0, seen.y, 0 );
    constexpr float cUpsideDown = 1e-4f; // which is equally far from all of them
    return GetSeen( aboutY.Length() > cUpsideDown ? aboutY.Normalized() : Math::Quaternion(), place.scale );
}

static bool Leans( const Math::Transform& place )
{
    const Math::Quaternion seen = GetSeen( place.orientation, place.scale );
    constexpr float cNoTilt = 1e-6f; // so that rounding does not turn what stands still
    return !( std::abs( seen.x ) + std::abs( seen.z ) < cNoTilt );
}

void TurnUpright( World& world, Entity ent )
{
    world.UpdateWorldTransform( ent );
    TransformComponent* const transform = world.GetComponent<TransformComponent>( ent );
    if ( !transform || !Leans( transform->world ) )
        return;
    const Math::Quaternion now = transform->world.orientation;
    Math::Quaternion& local = transform->local.orientation;
    const Math::Vector3 parentSigns = transform->world.scale * transform->local.scale;
    local = ( local * Math::Mirror( now.Conjugate() * GetUpright( transform->world ), parentSigns ) )
                .Normalized();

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
