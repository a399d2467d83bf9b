#pragma once

#include "Body.h"
#include "BoxFinder.h"

class btManifoldPoint;
struct btContactSolverInfo;

/// The equations of contacts, solved one after the other and again and again, until the impulses fit together.
namespace physx::detail
{

using Lanes = BoxFinder::Lanes;

/// How a body moves while its contacts are solved.
struct alignas( 64 ) Motion
{
    Motion() = default;

    /// With the speed that its forces give it in this step.
    Motion( const Body& body, float seconds );

    void Store( Body& body, const btContactSolverInfo& info ) const;

    Lanes linear{}, angular{};
    Lanes push{}, turn{}; ///< takes it out of what it is deep in, and is forgotten after the step
    float inverseMass = 0;
};

/// What two bodies do to each other at one point.
class Contact
{
public:
    Contact() = default;

    /// Begins with the impulses of the last step, which it gives to the bodies.
    Contact( const btManifoldPoint& point, const Body& a, const Body& b, Motion& motionA, Motion& motionB,
        const btContactSolverInfo& info );

    void SolveFriction( Motion& a, Motion& b );
    void SolveNormal( Motion& a, Motion& b );

    void Store( btManifoldPoint& point ) const;

private:
    /// One direction in which the first body is pushed, and the second back.
    struct Row
    {
        Row() = default;
        Row( const btVector3& direction, const btVector3& armA, const btVector3& armB, const Body& a,
            const Body& b );

        /// How fast they part.
        float GetSpeed(
            const Lanes& linearA, const Lanes& angularA, const Lanes& linearB, const Lanes& angularB ) const;
        void Apply( float impulse, const Motion& a, const Motion& b, Lanes& linearA, Lanes& angularA,
            Lanes& linearB, Lanes& angularB ) const;

        void Apply( float impulse, Motion& a, Motion& b ) const
        {
            Apply( impulse, a, b, a.linear, a.angular, b.linear, b.angular );
        }

        Lanes direction, armA, armB, turnA, turnB;
        float mass; ///< that the two have in this direction together
        float impulse;
    };

    Row m_normal, m_along, m_across;
    float m_friction;
    float m_speed;     ///< that is wanted along the normal
    float m_pushSpeed; ///< 0 for none
    float m_pushImpulse;
};

} // namespace physx::detail
