#include "Touch.h"

#include <BulletCollision/NarrowPhaseCollision/btPersistentManifold.h>
#include <BulletDynamics/ConstraintSolver/btContactSolverInfo.h>

namespace physx::detail
{

Touch::Touch( btPersistentManifold& contacts, std::uint32_t part )
    : manifold( &contacts )
    , a( Body::Of( contacts.getBody0() ).GetMotion() )
    , b( Body::Of( contacts.getBody1() ).GetMotion() )
    , contactCount( std::uint32_t( contacts.getNumContacts() ) )
{
    if ( contactCount == 0 )
        return;
    // Those with what has no mass to move come last: they have the last word, so that nothing is pressed into the
    // ground.
    const std::uint64_t isLast = a == 0 || b == 0;
    std::uint64_t mixed = Body::Of( contacts.getBody0() ).name * 0x9E3779B97F4A7C15 +
                          Body::Of( contacts.getBody1() ).name * 0xC2B2AE3D27D4EB4F +
                          std::uint64_t( contacts.getContactPoint( 0 ).m_lifeTime ) * 0x165667B19E3779F9 +
                          std::uint64_t( part ) * 0x27D4EB2F165667C5;
    mixed = ( mixed ^ mixed >> 32 ) * 0xD6E8FEB86659FD93;
    order = isLast << 63 | mixed >> 1;
}

Motion::Motion( const Body& body, const btVector3& gravity, float seconds )
    : linear( ToLanes( body.getLinearVelocity() + gravity * seconds ) )
    , spin( ToLanes( body.ToSpin( body.getAngularVelocity() + body.GetWobble( seconds ) ) ) )
{
    linear[3] = body.getInvMass();
}

void Motion::Store( Body& body, const btContactSolverInfo& info ) const
{
    // A zero has one sign, whatever stood in the lanes beside it.
    body.setLinearVelocity( FromLanes( linear + Lanes() ) );
    body.setAngularVelocity( body.FromSpin( FromLanes( spin + Lanes() ) ) );
    const btVector3 way = FromLanes( push ), turned = FromLanes( turn );
    if ( way.isZero() && turned.isZero() )
        return;
    btTransform pose;
    btTransformUtil::integrateTransform( body.getWorldTransform(), way,
        body.FromSpin( turned ) * info.m_splitImpulseTurnErp, info.m_timeStep, pose );
    body.setWorldTransform( pose );
}

} // namespace physx::detail
