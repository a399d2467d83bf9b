#include "Contact.h"

#include <BulletCollision/NarrowPhaseCollision/btManifoldPoint.h>
#include <BulletDynamics/ConstraintSolver/btContactSolverInfo.h>

namespace physx::detail
{

namespace
{

Lanes ToLanes( const btVector3& v )
{
    return Lanes{ v.x(), v.y(), v.z(), 0 };
}

btVector3 FromLanes( const Lanes& v )
{
    return { v[0], v[1], v[2] };
}

} // namespace

Motion::Motion( const Body& body, float seconds )
    : linear( ToLanes( body.getLinearVelocity() ) )
    , angular( ToLanes( body.getAngularVelocity() ) )
    , inverseMass( body.getInvMass() )
{
    if ( inverseMass == 0 )
        return;
    linear += ToLanes( body.getTotalForce() * ( inverseMass * seconds ) );
    angular += ToLanes( body.computeGyroscopicImpulseImplicit_Body( seconds ) );
}

void Motion::Store( Body& body, const btContactSolverInfo& info ) const
{
    body.setLinearVelocity( FromLanes( linear ) );
    body.setAngularVelocity( FromLanes( angular ) );
    const btVector3 way = FromLanes( push ), spin = FromLanes( turn );
    if ( way.isZero() && spin.isZero() )
        return;
    btTransform pose;
    btTransformUtil::integrateTransform(
        body.getWorldTransform(), way, spin * info.m_splitImpulseTurnErp, info.m_timeStep, pose );
    body.setWorldTransform( pose );
}

Contact::Row::Row(
    const btVector3& axis, const btVector3& offsetA, const btVector3& offsetB, const Body& a, const Body& b )
    : direction( ToLanes( axis ) )
    , impulse( 0 )
{
    const btVector3 crossA = offsetA.cross( axis ), crossB = axis.cross( offsetB );
    const btVector3 spinA = a.getInvInertiaTensorWorld() * crossA,
                    spinB = b.getInvInertiaTensorWorld() * crossB;
    armA = ToLanes( crossA );
    armB = ToLanes( crossB );
    turnA = ToLanes( spinA );
    turnB = ToLanes( spinB );
    mass = 1 / ( a.getInvMass() + b.getInvMass() + crossA.dot( spinA ) + crossB.dot( spinB ) );
}

inline float Contact::Row::GetSpeed(
    const Lanes& linearA, const Lanes& angularA, const Lanes& linearB, const Lanes& angularB ) const
{
    const Lanes sum = direction * ( linearA - linearB ) + armA * angularA + armB * angularB;
    return sum[0] + sum[1] + sum[2];
}

inline void Contact::Row::Apply( float strength, const Motion& a, const Motion& b, Lanes& linearA,
    Lanes& angularA, Lanes& linearB, Lanes& angularB ) const
{
    linearA += direction * ( strength * a.inverseMass );
    linearB -= direction * ( strength * b.inverseMass );
    angularA += turnA * strength;
    angularB += turnB * strength;
}

Contact::Contact( const btManifoldPoint& point, const Body& a, const Body& b, Motion& motionA,
    Motion& motionB, const btContactSolverInfo& info )
    : m_friction( point.m_combinedFriction )
    , m_pushSpeed( 0 )
    , m_pushImpulse( 0 )
{
    const btVector3& normal = point.m_normalWorldOnB;
    const btVector3 armA = point.getPositionWorldOnA() - a.getWorldTransform().getOrigin(),
                    armB = point.getPositionWorldOnB() - b.getWorldTransform().getOrigin();
    // These follow from the normal alone, so that the impulses of the last step still fit.
    btVector3 along, across;
    btPlaneSpace1( normal, along, across );
    m_normal = { normal, armA, armB, a, b };
    m_along = { along, armA, armB, a, b };
    m_across = { across, armA, armB, a, b };

    const btVector3 approach = a.getVelocityInLocalPoint( armA ) - b.getVelocityInLocalPoint( armB );
    const float speed = -normal.dot( approach ), distance = point.getDistance();
    m_speed = speed < info.m_restitutionVelocityThreshold ? 0 : speed * point.m_combinedRestitution;
    if ( distance > 0 )
        m_speed -= distance / info.m_timeStep;
    else if ( distance > info.m_splitImpulsePenetrationThreshold )
        m_speed -= distance * info.m_erp2 / info.m_timeStep;
    else
        m_pushSpeed = -distance * info.m_erp2 / info.m_timeStep;

    m_normal.impulse = point.m_appliedImpulse * info.m_warmstartingFactor;
    m_along.impulse = point.m_appliedImpulseLateral1 * info.m_warmstartingFactor;
    m_across.impulse = point.m_appliedImpulseLateral2 * info.m_warmstartingFactor;
    for ( const Row* row : { &m_normal, &m_along, &m_across } )
        row->Apply( row->impulse, motionA, motionB );
}

void Contact::SolveFriction( Motion& a, Motion& b )
{
    const auto getSpeed = [&]( const Row& row )
    { return row.GetSpeed( a.linear, a.angular, b.linear, b.angular ); };

    // Friction is as strong in every direction.
    float along = m_along.impulse - m_along.mass * getSpeed( m_along );
    float across = m_across.impulse - m_across.mass * getSpeed( m_across );
    const float most = m_friction * m_normal.impulse, squared = along * along + across * across;
    if ( squared > most * most )
    {
        const float share = most / std::sqrt( squared );
        along *= share;
        across *= share;
    }
    m_along.Apply( along - std::exchange( m_along.impulse, along ), a, b );
    m_across.Apply( across - std::exchange( m_across.impulse, across ), a, b );
}

void Contact::SolveNormal( Motion& a, Motion& b )
{
    const float parting = m_normal.GetSpeed( a.linear, a.angular, b.linear, b.angular );
    const float impulse = std::max( m_normal.impulse + m_normal.mass * ( m_speed - parting ), 0.f );
    m_normal.Apply( impulse - std::exchange( m_normal.impulse, impulse ), a, b );

    if ( m_pushSpeed == 0 )
        return;
    const float speed = m_normal.GetSpeed( a.push, a.turn, b.push, b.turn );
    const float push = std::max( m_pushImpulse + m_normal.mass * ( m_pushSpeed - speed ), 0.f );
    m_normal.Apply( push - std::exchange( m_pushImpulse, push ), a, b, a.push, a.turn, b.push, b.turn );
}

void Contact::Store( btManifoldPoint& point ) const
{
    point.m_appliedImpulse = m_normal.impulse;
    point.m_appliedImpulseLateral1 = m_along.impulse;
    point.m_appliedImpulseLateral2 = m_across.impulse;
}

} // namespace physx::detail
