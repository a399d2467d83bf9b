#include <vorl/component/BoundsComponent.h>

#include <vorl/blueprint/DescribedComponent.h>
#include <vorl/reflection/Explain.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

Math::Aabb TransformAabb( const Math::Aabb& box, const Math::Transform& transform )
{
    if ( box.IsEmpty() )
        return box;
    const Math::Vector3 half = box.halfExtents * transform.scale;
    const auto reach = [&]( const Math::Vector3& row )
    { return Dot( Max( row, -row ), Max( half, -half ) ); };
    const auto [x, y, z] = transform.orientation.ToRotationMatrix().rows;
    return { transform.TransformPoint( box.center ), { reach( x ), reach( y ), reach( z ) } };
}

void LocalAabbDesc::Describe( TypeBuilder<LocalAabbDesc>& type )
{
    Explain( type, "The room that it takes, in its own space. A mesh tells its own." );
    type.Field( "local_aabb", &LocalAabbDesc::local_aabb );
}

void WorldAabbDesc::Describe( TypeBuilder<WorldAabbDesc>& type )
{
    Explain( type, "The same in the world, for what has none in its own space." );
    type.Field( "world_aabb", &WorldAabbDesc::world_aabb );
}

void BoundsComponent::Describe( TypeBuilder<BoundsComponent>& type )
{
    type.Field( "aabb", &BoundsComponent::aabb );
    type.Field( "world_aabb", &BoundsComponent::world_aabb );
}

void BoundsInstance::Describe( TypeBuilder<BoundsInstance>& type )
{
    type.Field( "idx", &BoundsInstance::idx );
    type.RestIsRunTime();
}

static const bool s_filed =
    FileTypes<LocalAabbDesc, WorldAabbDesc, BoundsInstance>() &&
    FileComponents<DescribedComponentManager<BoundsComponent, LocalAabbDesc, WorldAabbDesc>>();

} // namespace Vorl
