#include "PxRigidActor.h"

#include "PxScene.h"
#include "detail/Simulation.h"

namespace physx
{

using namespace detail;

bool PxActorDesc::isValid() const
{
    const bool isDynamic = kind == PxActorKind::eDYNAMIC;
    const auto fits = [&]( const PxShapeDesc& shape )
    {
        return shape.geometry.isValid() && shape.localPose.isValid() &&
               ( !isDynamic || shape.geometry.isConvex() );
    };
    const auto isAmount = []( float value ) { return std::isfinite( value ) && value >= 0; };
    if ( shapes.empty() || !std::ranges::all_of( shapes, fits ) || !pose.isValid() || !material.isValid() )
        return false;
    const float weight = density > 0 ? density : mass;
    const float amounts[] = {
        weight, inertia.x, inertia.y, inertia.z, linearDamping, angularDamping, sleepThreshold, restSeconds };
    return !isDynamic || ( std::isnormal( weight ) && std::ranges::all_of( amounts, isAmount ) &&
                             linearVelocity.isFinite() && angularVelocity.isFinite() );
}

PxRigidActor::PxRigidActor( PxScene& scene, const PxActorDesc& desc )
    : userData( desc.userData )
    , m_scene( scene )
    , m_kind( desc.kind )
    , m_owner( desc.contacts.owner )
    , m_body( std::make_unique<Body>( *this, desc ) )
    , m_pose( desc.pose )
    , m_previousPose( desc.pose )
{
    m_shapes.reserve( desc.shapes.size() );
    for ( const PxShapeDesc& shape : desc.shapes )
        m_shapes.emplace_back( *this, shape );
}

PxRigidActor::~PxRigidActor() = default;

void PxRigidActor::release()
{
    m_scene.destroyActor( *this );
}

PxBounds3 PxRigidActor::getWorldBounds( float inflation ) const
{
    PxBounds3 bounds;
    for ( const PxShape& shape : m_shapes )
        bounds.include( shape.getGeometry().getBounds( shape.getGlobalPose() ) );
    return PxBounds3::centerExtents( bounds.getCenter(), bounds.getExtents() * inflation );
}

PxTransform PxRigidActor::getInterpolatedPose( float share ) const
{
    return m_kind != PxActorKind::eDYNAMIC || isSleeping() ? m_pose
                                                           : interpolate( m_previousPose, m_pose, share );
}

void PxRigidActor::place( const PxTransform& pose )
{
    m_pose = pose;
    for ( PxShape& shape : m_shapes )
        m_scene.m_tree->Place( shape, pose );
}

bool PxRigidActor::glide( const PxTransform& pose )
{
    m_previousPose = std::exchange( m_pose, pose );
    bool isPlaced = true;
    for ( PxShape& shape : m_shapes )
        isPlaced &= m_scene.m_tree->Glide( shape, pose );
    return isPlaced;
}

void PxRigidActor::setGlobalPose( const PxTransform& pose )
{
    if ( !pose.isValid() )
        return;
    const PxSceneWriteLock lock( m_scene );
    place( m_previousPose = pose );
    m_scene.m_simulation->Teleport( *m_body, pose );
}

void PxRigidActor::setKinematicTarget( const PxTransform& pose )
{
    if ( m_kind != PxActorKind::eKINEMATIC || !pose.isValid() || pose == m_pose )
        return;
    const PxSceneWriteLock lock( m_scene );
    place( pose );
    m_scene.m_simulation->Steer( *m_body );
}

void PxRigidActor::setCarrier( std::uint32_t owner )
{
    const PxSceneWriteLock lock( m_scene );
    m_body->carrier = owner;
}

float PxRigidActor::getMass() const
{
    return m_body->getMass();
}

bool PxRigidActor::isSleeping() const
{
    return !m_body->isActive();
}

float PxRigidActor::getRestSeconds() const
{
    return isSleeping() ? 0 : m_body->getDeactivationTime();
}

PxVec3 PxRigidActor::getLinearVelocity() const
{
    return FromBullet( m_body->getLinearVelocity() );
}

PxVec3 PxRigidActor::getAngularVelocity() const
{
    return FromBullet( m_body->getAngularVelocity() );
}

template<class Change>
void PxRigidActor::changeMotion( const PxVec3& value, const Change& change )
{
    if ( m_kind != PxActorKind::eDYNAMIC || !value.isFinite() )
        return;
    const PxSceneWriteLock lock( m_scene );
    m_body->activate();
    change( ToBullet( value ) );
}

void PxRigidActor::setLinearVelocity( const PxVec3& velocity )
{
    changeMotion( velocity, [&]( const btVector3& value ) { m_body->setLinearVelocity( value ); } );
}

void PxRigidActor::setAngularVelocity( const PxVec3& velocity )
{
    changeMotion( velocity, [&]( const btVector3& value ) { m_body->setAngularVelocity( value ); } );
}

void PxRigidActor::addImpulse( const PxVec3& impulse )
{
    changeMotion( impulse, [&]( const btVector3& value ) { m_body->applyCentralImpulse( value ); } );
}

void PxRigidActor::addImpulseAt( const PxVec3& impulse, const PxVec3& position )
{
    if ( position.isFinite() )
        changeMotion( impulse, [&]( const btVector3& value )
            { m_body->applyImpulse( value, ToBullet( position ) - m_body->getCenterOfMassPosition() ); } );
}

} // namespace physx
