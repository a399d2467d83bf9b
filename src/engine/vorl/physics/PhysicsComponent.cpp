#include <vorl/physics/PhysicsComponent.h>

#include <platform/physx/PxScene.h>
#include <vorl/blueprint/DescribedComponent.h>
#include <vorl/physics/PhysicsActors.h>
#include <vorl/physics/QueryFilter.h>
#include <vorl/physics/physx/PhysxUtils.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/report/Message.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/world/FileComponents.h>
#include <vorl/world/SkeletonComponent.h>

namespace Vorl
{

using namespace physx;

void PhysicsObject::GetWorldBounds( Math::Vector3& center, Math::Vector3& halfExtents ) const
{
    const PxBounds3 bounds = actor->getWorldBounds( 1.01f );
    center = FromPx( bounds.getCenter() );
    halfExtents = FromPx( bounds.getExtents() );
}

PhysicsComponent::PhysicsComponent( PhysicsDesc desc )
    : m_desc( std::move( desc ) )
{
}

PhysicsComponent::PhysicsComponent( const PhysicsComponent& other )
    : m_movesByItself( other.m_movesByItself )
    , m_states( other.m_states )
{
    other.Pack( m_desc );
    for ( const PhysicsObject& object : other.m_objects )
    {
        if ( !object.isDynamic )
            continue;
        const PxTransform offset = ToPx( other.m_place ).getInverse() * object.actor->getGlobalPose();
        m_states.resize( m_desc.objects.size() );
        m_states[object.descIndex] = { FromPx( offset.p ), FromPx( offset.q ),
            object.wasSleeping && object.actor->isSleeping(), object.actor->getRestSeconds() };
    }
}

void PhysicsComponent::Pack( PhysicsDesc& desc ) const
{
    desc = m_desc;
    for ( const PhysicsObject& object : m_objects )
    {
        if ( !object.isDynamic )
            continue;
        PhysicsObjectDesc& now = desc.objects[object.descIndex];
        now.initial_force = {};
        now.linear_velocity = FromPx( object.actor->getLinearVelocity() );
        now.angular_velocity = FromPx( object.actor->getAngularVelocity() );
    }
}

bool PhysicsComponent::DescribesDynamicBody() const
{
    return std::ranges::any_of( m_desc.objects,
        []( const PhysicsObjectDesc& object )
        {
            return GetPhysicsKind( object.create_flags ) == PhysicsObjectDesc::DYNAMIC &&
                   object.associated_bone.empty();
        } );
}

void PhysicsComponent::ReleaseToWake()
{
    ReleaseBodies();
    for ( PhysicsObjectState& state : m_states )
        state = { state.position, state.orientation };
}

void PhysicsComponent::CreateBodies( PxScene& scene, Entity owner, Entity carrier,
    const Math::Transform& place, const SkeletonComponent* skeleton )
{
    m_owner = owner;
    m_carrier = carrier;
    m_place = place;
    const Vector<PhysicsObjectState> states = std::exchange( m_states, {} );
    for ( std::uint32_t index = 0; index < m_desc.objects.size(); ++index )
    {
        const PhysicsObjectDesc& object = m_desc.objects[index];
        PxActorDesc desc = MakeActorDesc( object, owner, place.scale );
        if ( desc.shapes.empty() )
            continue;
        const StringHash bone =
            object.associated_bone.empty() ? StringHash() : StringHash( object.associated_bone );
        if ( skeleton && !bone.IsEmpty() && !skeleton->FindAttachment( object.associated_bone ) )
            Assert( Message( "A physics object follows its entity, which has no bone `",
                object.associated_bone.View(), "`" ) );
        const PhysicsObjectState state = index < states.size() ? states[index] : PhysicsObjectState();
        desc.pose = GetBonePose( place, skeleton, bone ) * ToPx( state.position, state.orientation );
        desc.name = GetActorName( owner, index );
        desc.isSleeping = state.is_sleeping;
        desc.restSeconds = state.rest_time;
        if ( carrier.IsValid() )
            desc.contacts.owner = GetPhysicsOwnerId( carrier );

        PhysxPtr<PxRigidActor> actor( scene.createActor( desc ) );
        if ( !actor )
        {
            Assert( "A physics object is left out: its mass has to be above 0, its place and those of its "
                    "shapes have to be valid, and none of its amounts negative, infinite or no number" );
            continue;
        }
        if ( object.initial_force != Math::Vector3() )
            actor->addImpulse( ToPx( object.initial_force ) );
        m_objects.push_back(
            { std::move( actor ), index, bone, desc.kind == PxActorKind::eDYNAMIC, state.is_sleeping } );
    }
}

bool PhysicsComponent::Serialize( SerializationArchive& archive, PhysicsComponent& component, const char* )
{
    PhysicsComponent stored = component;
    archive.Serialize( "objects", stored.m_desc.objects );
    archive.Serialize( "states", stored.m_states );
    archive.Serialize( "moves_by_itself", stored.m_movesByItself );
    if ( archive.IsLoading() )
        component = std::move( stored );
    return true;
}

void PhysicsComponent::Describe( TypeBuilder<PhysicsComponent>& type )
{
    type.Serializer<&Serialize>().RestIsRunTime();
}

void PhysicsObjectState::Describe( TypeBuilder<PhysicsObjectState>& type )
{
    type.Field( "position", &PhysicsObjectState::position );
    type.Field( "orientation", &PhysicsObjectState::orientation );
    type.Field( "is_sleeping", &PhysicsObjectState::is_sleeping );
    type.Field( "rest_time", &PhysicsObjectState::rest_time );
}

static const bool s_filed = FileTypes<PhysicsObjectState>() &&
                            FileComponents<DescribedComponentManager<PhysicsComponent, PhysicsDesc>,
                                PhysicsDynamicComponent, PhysicsKinematicComponent, PhysicsStaticComponent>();

} // namespace Vorl
