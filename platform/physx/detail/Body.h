#pragma once

#include "../PxRigidActor.h"
#include "BodyShape.h"
#include "Bullet.h"

#include <BulletDynamics/Dynamics/btRigidBody.h>
#include <LinearMath/btAabbUtil2.h>

namespace physx::detail
{

/// An actor as Bullet simulates it: its solid shapes, in a frame at their centre of mass.
class Body final : public btRigidBody
{
public:
    Body( PxRigidActor& actor, const PxActorDesc& desc );

    static Body& Of( const btBroadphaseProxy& proxy ) { return *static_cast<Body*>( proxy.m_clientObject ); }

    static const Body& Of( const btCollisionObject* object ) { return *static_cast<const Body*>( object ); }

    PxTransform GetActorPose() const { return FromBullet( getWorldTransform() * m_inverseFrame ); }

    btTransform GetFrameAt( const PxTransform& actorPose ) const { return ToBullet( actorPose * m_frame ); }

    void SetActorPose( const PxTransform& pose ) { setCenterOfMassTransform( GetFrameAt( pose ) ); }

    std::span<const BodyShape> GetSolids() const { return m_solids; }

    bool Meets( const Body& other ) const;

    bool IsCarriedBy( const Body& other ) const
    {
        return carrier != 0 && other.isKinematicObject() &&
               ( carrier == other.contacts.owner || carrier == other.carrier );
    }

    /// Whether it may have gone over another in the last step.
    bool Reaches( const Body& other ) const;

    /// Takes away the speed that it loses in so long a time.
    void Damp( float seconds );

    void Halt();

    /// The spin of a body is its angular velocity about its own axes, times the roots of its inertia there. Where an
    /// impulse changes that as it does, another body of any shape and mass feels it through the same numbers.
    btVector3 ToSpin( const btVector3& angularVelocity ) const;

    btVector3 FromSpin( const btVector3& spin ) const
    {
        return getWorldTransform().getBasis() * ( spin * m_ease );
    }

    /// The roots of its inverse inertia; 0 if it has no mass to move.
    const btVector3& GetEase() const { return m_ease; }

    /// How its angular velocity changes in so long a time without any force, as it is not as heavy on all sides.
    btVector3 GetWobble( float seconds ) const;

    /// After a step: finds whether it is ready to sleep. A twitch costs only some of its rest: in a large heap,
    /// which sleeps as one, something twitches every second.
    void CountRest( float seconds );

    /// The number of its motion in the world; 0 if it has no mass to move.
    std::uint32_t GetMotion() const { return std::uint32_t( std::max( getIslandTag(), 0 ) ); }

    /// Whether it has gone so far from where its actor is that it may have passed something.
    bool IsFast() const;

    float GetSlowWay() const { return m_slowWay; }

    PxRigidActor* actor; ///< null once it is released
    PxTransform reached; ///< by the actor, in the step at hand
    std::uint64_t name;
    PxContactFilter contacts;
    std::uint32_t carrier = 0; ///< see PxRigidActor::setCarrier
    bool isPressed = false;    ///< by what is moved by hand, also through others, in the step at hand
    bool isSteered = false;
    bool hasNewTarget = false; ///< since the last steps
    float push = 0; ///< how far any of it gets in a step, if it is moved by hand and may go over others
    std::vector<const Body*> pushers; ///< what may have gone over it in the step at hand

private:
    /// Gives it its mass, and finds the frame.
    void Weigh( const PxActorDesc& desc, std::span<const BodyShape> shapes );

    std::vector<BodyShape> m_solids;
    std::shared_ptr<btCollisionShape> m_whole; ///< unless one solid is all
    PxTransform m_frame;                       ///< in that of the actor
    btTransform m_inverseFrame;

    btVector3 m_ease{ 0, 0, 0 };
    float m_slowWay = PxMaxExtent; ///< that none of its solids passes anything on
    float m_reach = 0;             ///< from the actor to the farthest corner

    // Rates. Bullet keeps the share that is lost in a second, which from a rate of 17 on is all.
    float m_linearRate;
    float m_angularRate;
};

/// Whether their boxes overlap. Bullet's pairs also hold bodies that were near, or seemed about to be.
inline bool AreNear( const btBroadphaseProxy& a, const btBroadphaseProxy& b )
{
    return TestAabbAgainstAabb2( a.m_aabbMin, a.m_aabbMax, b.m_aabbMin, b.m_aabbMax );
}

} // namespace physx::detail
