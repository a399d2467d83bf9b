#include <vorl/world/TransformComponent.h>

#include <vorl/entity/Ecs.h>
#include <vorl/world/ParentComponent.h>
#include <vorl/world/SkeletonComponent.h>

namespace Vorl
{

Optional<Math::Transform> FindParentTransform( Ecs& store, const ParentComponent& link )
{
    const auto [transform, skeleton] =
        store.GetComponents<const TransformComponent, const SkeletonComponent>( link.parent );
    if ( !transform )
        return std::nullopt;
    const Math::Transform* const bone =
        skeleton && !link.attachment.empty() ? skeleton->FindAttachment( link.attachment ) : nullptr;
    return bone ? Math::Transform::Combine( transform->world, *bone ) : transform->world;
}

} // namespace Vorl
