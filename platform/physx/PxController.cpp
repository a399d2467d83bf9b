#include "PxController.h"

#include "PxScene.h"

#include <numbers>

namespace physx
{

bool PxControllerDesc::isValid() const
{
    const PxVec3 amounts{ slopeLimit, stepOffset, contactOffset };
    return ( geometry.get<PxCapsuleGeometry>() || geometry.get<PxBoxGeometry>() ) && geometry.isValid() &&
           position.isFinite() && amounts.isFinite() && amounts.minElement() >= 0 && scaleCoeff > 0;
}

float PxControllerDesc::getFootOffset() const
{
    const auto* capsule = geometry.get<PxCapsuleGeometry>();
    return contactOffset +
           ( capsule ? capsule->halfHeight + capsule->radius : geometry.get<PxBoxGeometry>()->halfExtents.y );
}

PxControllerDesc PxControllerDesc::lowered( float height ) const
{
    PxControllerDesc low = *this;
    low.contactOffset = std::min( contactOffset, height / 4 );
    const float half = height / 2 - low.contactOffset, aside = contactOffset - low.contactOffset;
    const auto* capsule = geometry.get<PxCapsuleGeometry>();
    if ( capsule && half > capsule->radius )
        low.geometry = PxCapsuleGeometry{ capsule->radius, half - capsule->radius };
    else
    {
        const PxVec3 size = capsule ? PxVec3{ capsule->radius, 0, capsule->radius }
                                    : geometry.get<PxBoxGeometry>()->halfExtents;
        low.geometry = PxBoxGeometry{ { size.x + aside, half, size.z + aside } };
    }
    return low;
}

PxTransform PxControllerDesc::standAt( const PxVec3& place ) const
{
    constexpr float cHalfRoot = std::numbers::sqrt2_v<float> / 2;
    return { place, geometry.get<PxCapsuleGeometry>() ? PxQuat{ 0, 0, cHalfRoot, cHalfRoot } : PxQuat() };
}

PxController::PxController( const PxControllerDesc& desc, PxRigidActor& actor )
    : m_desc( desc )
    , m_actor( &actor )
{
}

PxController* PxController::create( PxScene& scene, const PxControllerDesc& desc )
{
    if ( !desc.isValid() )
        return nullptr;
    const PxShapeDesc shape{
        desc.geometry.scaled( PxVec3{ 1, 1, 1 } * desc.scaleCoeff ), {}, desc.queryFilterData };
    PxRigidActor* actor = scene.createActor( { .kind = PxActorKind::eKINEMATIC,
        .pose = desc.standAt( desc.position ),
        .shapes = { shape },
        .material = desc.material,
        .contacts = desc.contacts,
        .userData = desc.userData,
        .name = desc.name } );
    return actor ? new PxController( desc, *actor ) : nullptr;
}

void PxController::release()
{
    m_actor->release();
    delete this;
}

float PxController::getFootOffset() const
{
    return m_desc.getFootOffset();
}

void PxController::setPosition( const PxVec3& position, float ledge )
{
    if ( !position.isFinite() )
        return;
    m_ledge = ledge;
    m_room = ledge >= 0 ? -1 : 0;
    m_actor->setGlobalPose( m_desc.standAt( position ) );
}

PxControllerCollisionFlags PxController::move( const PxVec3& displacement, const PxQueryFilter& filter )
{
    {
        const PxSceneReadLock lock( *m_actor->getScene() );
        plan( displacement, filter );
    }
    return carryOut();
}

PxControllerCollisionFlags PxController::carryOut()
{
    m_ledge = m_plan.ledge;
    m_room = m_plan.room;
    m_actor->setKinematicTarget( m_desc.standAt( m_plan.position ) );
    return m_plan.flags;
}

} // namespace physx
