#include <vorl/physics/PhysicsActors.h>

#include <vorl/physics/PhysicsGroupIds.h>
#include <vorl/physics/PhysicsMaterials.h>
#include <vorl/physics/PhysicsVariables.h>
#include <vorl/physics/QueryFilter.h>
#include <vorl/physics/physx/PhysxUtils.h>
#include <vorl/world/ParentComponent.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

using namespace physx;

static PxActorKind GetActorKind( const PhysicsObjectDesc& object, std::span<const PxShapeDesc> shapes )
{
    const std::uint8_t kind = GetPhysicsKind( object.create_flags );
    if ( kind == PhysicsObjectDesc::KINEMATIC || !object.associated_bone.empty() )
        return PxActorKind::eKINEMATIC;
    if ( kind != PhysicsObjectDesc::DYNAMIC )
        return PxActorKind::eSTATIC;
    if ( std::ranges::all_of( shapes, &PxGeometryHolder::isConvex, &PxShapeDesc::geometry ) )
        return PxActorKind::eDYNAMIC;
    Assert( "A dynamic physics object is made kinematic: it has a triangle mesh, a height field or a plane" );
    return PxActorKind::eKINEMATIC;
}

PxActorDesc MakeActorDesc( const PhysicsObjectDesc& object, Entity owner, const Math::Vector3& scale )
{
    const PhysicsSettings settings = GetPhysicsSettings();
    PxActorDesc desc{ .material = GetPhysicsMaterial( object.physics_material ),
        .contacts = MakeContactFilter( object.group_id, owner ),
        .density = object.density,
        .mass = object.mass,
        .inertia = ToPx( object.inertia ),
        .linearDamping = object.linear_damping + settings.linearDamping,
        .angularDamping = object.angular_damping + settings.angularDamping,
        .sleepThreshold = object.sleep_threshold,
        .linearVelocity = ToPx( object.linear_velocity ),
        .angularVelocity = ToPx( object.angular_velocity ),
        .userData = ToPxUserData( owner ) };
    for ( const SharedPtr<const PhysicsShape>& shape : object.Shapes )
        if ( Optional<PxShapeDesc> made = shape ? ToPxShape( *shape, scale ) : std::nullopt )
        {
            const std::uint8_t groupId =
                shape->group_id != cNoPhysicsGroup ? shape->group_id : object.group_id;
            made->queryFilterData = MakeQueryFilter( GetPhysicsGroupBit( groupId ), owner );
            desc.shapes.push_back( std::move( *made ) );
        }
    desc.kind = GetActorKind( object, desc.shapes );
    return desc;
}

std::uint64_t GetActorName( Entity owner, std::uint32_t part )
{
    return std::uint64_t( GetPhysicsOwnerId( owner ) ) << 32 | part;
}

PxContactFilter MakeContactFilter( std::uint8_t groupId, Entity owner )
{
    if ( groupId == cNoPhysicsGroup )
        return { .owner = GetPhysicsOwnerId( owner ) };
    return { GetPhysicsGroupBit( groupId ), PhysicsGroupIds::GetInstance()->GetMeetingMask( groupId ),
        GetPhysicsOwnerId( owner ) };
}

Math::Transform GetPlace( World& world, Entity ent )
{
    const auto [transform, link] =
        world.GetComponents<const TransformComponent, const ParentComponent>( ent );
    if ( !transform )
        return {};
    return link ? world.GetWorldTransform( ent ) : transform->local;
}

Math::Transform SetPlace(
    World& world, Entity ent, const Math::Vector3& position, const Optional<Math::Quaternion>& orientation )
{
    const auto [transform, link] = world.GetComponents<TransformComponent, const ParentComponent>( ent );
    if ( !transform )
        return {};
    const Math::Transform before = transform->local;
    Math::Transform after{ orientation.value_or( Math::Quaternion() ), position };
    if ( link )
    {
        world.SetWorldTransform( ent, after );
        after = transform->local;
    }
    transform->local = { orientation ? after.orientation : before.orientation, after.position, before.scale };
    return link ? world.GetWorldTransform( ent ) : transform->local;
}

bool IsSameScale( const Math::Vector3& a, const Math::Vector3& b )
{
    constexpr float cTolerance = 1e-4f;
    const PxVec3 first = ToPx( a ), second = ToPx( b );
    if ( !first.isFinite() || !second.isFinite() )
        return first.isFinite() == second.isFinite();
    return ( first - second ).abs().maxElement() <= cTolerance * first.abs().minElement();
}

PxTransform GetBonePose( const Math::Transform& place, const SkeletonComponent* skeleton, StringHash bone )
{
    const int index = skeleton && !bone.IsEmpty() ? skeleton->FindBoneIndex( bone.GetHash() ) : -1;
    if ( index < 0 )
        return ToPx( place );
    return ToPx(
        Math::Transform::Combine( place, skeleton->GetPose( SkeletonComponent::POSE_MODEL )[index] ) );
}

} // namespace Vorl
