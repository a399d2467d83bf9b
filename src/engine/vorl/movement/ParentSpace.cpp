#include <vorl/movement/ParentSpace.h>

#include <vorl/world/ParentComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

Math::Transform GetParentSpace( World& world, Entity ent )
{
    const ParentComponent* const link = world.GetComponent<const ParentComponent>( ent );
    return link ? FindParentTransform( world.GetStore(), *link ).value_or( Math::Transform() )
                : Math::Transform();
}

Math::Vector3 ToLocalStep( const Math::Transform& space, const Math::Vector3& step )
{
    return Math::Vector3::Zip( RotateVector( space.orientation.Conjugate(), step ), space.scale,
        []( float length, float scale ) { return scale != 0 ? length / scale : 0; } );
}

} // namespace Vorl
