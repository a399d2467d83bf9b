#pragma once

#include "PxShape.h"

#include <vector>

namespace physx
{

class PxScene;

namespace detail
{
class Body;
class Simulation;
} // namespace detail

enum class PxActorKind : std::uint8_t
{
    eSTATIC,
    eDYNAMIC,
    eKINEMATIC, ///< goes where it is told, and pushes what is dynamic
};

/// A contact has the mean of the values of its two sides.
struct PxMaterial
{
    float friction = 0.5f;
    float restitution = 0;

    bool isValid() const
    {
        return friction >= 0 && restitution >= 0 && std::isfinite( friction + restitution );
    }
};

/// Two actors have contacts if each is in a group that the other meets.
struct PxContactFilter
{
    std::uint32_t groups = ~0u;
    std::uint32_t meets = ~0u;
    std::uint32_t owner = 0; ///< actors of one owner other than 0 meet only if both are dynamic
};

struct PxActorDesc
{
    PxActorKind kind = PxActorKind::eSTATIC;
    PxTransform pose;
    std::vector<PxShapeDesc> shapes;
    PxMaterial material;
    PxContactFilter contacts;

    float density = 0; ///< above 0 it counts in place of the mass
    float mass = 1;
    PxVec3 inertia;          ///< about the actor's axes; what is 0 follows from the shapes
    float linearDamping = 0; ///< the rate at which speed is lost, a second
    float angularDamping = 0;
    float sleepThreshold = 0; ///< energy by mass; 0 leaves it to the scene
    PxVec3 linearVelocity;
    PxVec3 angularVelocity;
    bool isSleeping = false;
    float restSeconds = 0; ///< see `getRestSeconds`
    void* userData = nullptr;
    std::uint64_t name = 0; ///< its own in the scene, by which a snapshot knows it; 0 for none

    /// Whether there are shapes, all of them convex if it is dynamic, and all numbers make sense.
    bool isValid() const;
};

/// A rigid body in a scene, from `PxScene::createActor` until `release`. What changes it takes the scene's write
/// lock. What reads it takes none, and must not run beside a step or a change of this actor.
///
///     PxRigidActor* crate = scene.createActor( { .kind = PxActorKind::eDYNAMIC, .shapes = { { box } } } );
///     crate->addImpulse( { 0, 5, 0 } );
class PxRigidActor
{
public:
    PxRigidActor( const PxRigidActor& ) = delete;
    ~PxRigidActor();

    /// Wakes what rested on it.
    void release();

    PxScene* getScene() const { return &m_scene; }

    PxActorKind getKind() const { return m_kind; }

    /// The owner that it was made with.
    std::uint32_t getOwner() const { return m_owner; }

    PxBounds3 getWorldBounds( float inflation = 1.01f ) const;

    const PxTransform& getGlobalPose() const { return m_pose; }

    /// The pose at `share` (0 to 1) of the last step.
    PxTransform getInterpolatedPose( float share ) const;

    /// Puts it there without a way between. It wakes, and so does what it touched or touches.
    void setGlobalPose( const PxTransform& pose );

    /// Queries see a kinematic actor there at once; the next `simulate` moves it there, pushing what is in its way.
    void setKinematicTarget( const PxTransform& pose );

    /// Tells the owner that takes this one along by hand. To it the kinematic actors of that owner, and those with the
    /// same carrier, seem to stand still, or their friction would take it along once more. 0 for none.
    void setCarrier( std::uint32_t owner );

    float getMass() const;
    bool isSleeping() const;
    /// For how long it has been slow enough to sleep.
    float getRestSeconds() const;
    PxVec3 getLinearVelocity() const;
    PxVec3 getAngularVelocity() const;

    // These wake a dynamic actor, and do nothing to others or with what is not finite.
    void setLinearVelocity( const PxVec3& velocity );
    void setAngularVelocity( const PxVec3& velocity );
    void addImpulse( const PxVec3& impulse );
    void addImpulseAt( const PxVec3& impulse, const PxVec3& position );

    void* userData = nullptr;

private:
    friend class PxScene;
    friend class detail::Simulation;

    PxRigidActor( PxScene& scene, const PxActorDesc& desc );

    /// Tells queries where it is; the lock is held.
    void place( const PxTransform& pose );

    /// `place` for the next pose of a step, beside others that do so. False if it has to be placed after that.
    bool glide( const PxTransform& pose );

    template<class Change>
    void changeMotion( const PxVec3& value, const Change& change );

    PxScene& m_scene;
    PxActorKind m_kind;
    std::uint32_t m_owner;
    std::size_t m_index = 0; ///< among the actors of the scene
    std::unique_ptr<detail::Body> m_body;
    PxTransform m_pose;
    PxTransform m_previousPose;
    std::vector<PxShape> m_shapes;
};

using PxActor = PxRigidActor;

} // namespace physx
