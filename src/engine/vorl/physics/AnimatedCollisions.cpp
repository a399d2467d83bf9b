#include <vorl/physics/AnimatedCollisions.h>

#include <platform/physx/PxScene.h>
#include <vorl/physics/PhysicsActors.h>
#include <vorl/physics/PhysicsGroupIds.h>
#include <vorl/physics/QueryFilter.h>
#include <vorl/physics/physx/PhysxUtils.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/world/FileComponents.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

using namespace physx;

/// A limb that has grown or shrunk by more than this share gets a new capsule.
static constexpr float cLengthTolerance = 0.05f;

/// The shortest turn of the x axis onto a line, either way along it.
static PxQuat TurnOnto( const PxVec3& line )
{
    const PxVec3 direction = ( line.x < 0 ? -line : line ).getNormalized();
    return PxQuat{ 0, -direction.z, direction.y, 1 + direction.x }.getNormalized();
}

AnimatedCollisions::AnimatedCollisions( World& world, PxScene& scene )
    : m_world( world )
    , m_scene( scene )
    , m_removalCallback( world.GetStore().GetRemovedCallbacks<AnimatedCollisionDesc>().Add(
          [this]( Entity ent, void* ) { m_figures.erase( ent.GetId() ); } ) )
{
}

AnimatedCollisions::~AnimatedCollisions()
{
    m_world.GetStore().GetRemovedCallbacks<AnimatedCollisionDesc>().Remove( m_removalCallback );
}

Vector<AnimatedCollisions::Limb> AnimatedCollisions::ChooseLimbs(
    const AnimatedCollisionDesc& desc, const BoneTable& bones )
{
    Vector<Limb> limbs;
    for ( std::int16_t child = 0; child < bones.GetBoneCount(); ++child )
    {
        const IdString parent = bones.GetBone( child ).m_parent;
        const std::int16_t bone = parent.IsEmpty() ? -1 : bones.FindBoneIndex( parent.GetHash() );
        const UtfStringView name = parent.GetString();
        if ( bone >= 0 && name.starts_with( desc.skeleton_prefix.View() ) &&
             std::ranges::find( desc.excluded_collisions, name, &UtfString::View ) ==
                 desc.excluded_collisions.end() )
            limbs.push_back( { bone, child } );
    }
    return limbs;
}

void AnimatedCollisions::Update()
{
    m_world.Visit<const AnimatedCollisionDesc>(
        [&]( Entity ent, const AnimatedCollisionDesc& desc )
        {
            const auto* skeleton = m_world.GetComponent<const SkeletonComponent>( ent );
            if ( !skeleton || !skeleton->GetSkeletonHolder() )
                return void( m_figures.erase( ent.GetId() ) );
            Figure& figure = m_figures[ent.GetId()];
            if ( const auto& bones = skeleton->GetSkeletonHolder();
                 figure.skeleton != bones || figure.desc != desc )
                figure = { desc, bones, ChooseLimbs( desc, bones->GetBoneTable() ) };

            const Math::Transform place = GetPlace( m_world, ent );
            const auto locate = [&]( int bone ) {
                return ToPx( place.TransformPoint(
                    skeleton->GetPose( SkeletonComponent::POSE_MODEL )[bone].position ) );
            };
            for ( Limb& limb : figure.limbs )
                Stretch( limb, locate( limb.bone ), locate( limb.child ), ent, desc.collision_group_id );
        } );
}

void AnimatedCollisions::Stretch(
    Limb& limb, const PxVec3& from, const PxVec3& to, Entity owner, std::uint8_t groupId )
{
    const PxVec3 center = ( from + to ) / 2, line = to - from;
    const float length = line.magnitude();
    if ( limb.actor && std::abs( length - limb.length ) <= cLengthTolerance * limb.length )
    {
        // Turned on from where it is, so that it never flips over.
        const PxQuat turn = limb.actor->getGlobalPose().q;
        return limb.actor->setKinematicTarget(
            { center, ( turn * TurnOnto( turn.rotateInv( line ) ) ).getNormalized() } );
    }
    const float radius = length / 8;
    PxActorDesc desc = MakeActorDesc( { groupId, PhysicsObjectDesc::KINEMATIC }, owner, Math::Vector3( 1 ) );
    desc.pose = { center, TurnOnto( line ) };
    PxShapeDesc& capsule = desc.shapes.emplace_back();
    capsule.geometry = PxCapsuleGeometry{ radius, length / 2 - radius };
    capsule.queryFilterData = MakeQueryFilter( GetPhysicsGroupBit( groupId ), owner );
    limb.length = length;
    limb.actor.reset( m_scene.createActor( desc ) ); // a limb without a length gets none
}

void AnimatedCollisionDesc::Describe( TypeBuilder<AnimatedCollisionDesc>& type )
{
    type.Field( "skeleton_prefix", &AnimatedCollisionDesc::skeleton_prefix );
    type.Field( "collision_group_id", &AnimatedCollisionDesc::collision_group_id )
        .Serializer<&SerializePhysicsGroupId>();
    type.Field( "excluded_collisions", &AnimatedCollisionDesc::excluded_collisions );
}

static const bool s_filed = FileComponents<AnimatedCollisionDesc>();

} // namespace Vorl
