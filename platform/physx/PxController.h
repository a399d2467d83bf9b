#pragma once

#include "PxRigidActor.h"

namespace physx
{

struct PxControllerDesc
{
    /// A capsule, which is stood upright, or a box. Up is +y.
    PxGeometryHolder geometry;
    PxVec3 position; ///< of its centre

    float slopeLimit = 0.707f;  ///< the cosine of the steepest ground that it walks up; 0 for any
    float stepOffset = 0.5f;    ///< the highest step that it climbs
    float contactOffset = 0.1f; ///< the distance that it keeps from everything
    bool slidesDown = true;     ///< from ground that is too steep
    bool climbsEasily = false;  ///< a capsule's round end takes it over more than the step offset

    /// Of the kinematic actor that others meet; its shape is `scaleCoeff` times as large as the controller.
    float scaleCoeff = 0.8f;
    PxMaterial material;
    PxFilterData queryFilterData;
    PxContactFilter contacts;
    void* userData = nullptr;
    std::uint64_t name = 0;

    bool isValid() const;

    /// From its centre down to the ground that it stands on.
    float getFootOffset() const;

    /// Of its body, when its centre is there.
    PxTransform standAt( const PxVec3& place ) const;

    /// For one that fits below what is so high.
    PxControllerDesc lowered( float height ) const;
};

struct PxControllerCollisionFlag
{
    enum Enum : std::uint8_t
    {
        eCOLLISION_SIDES = 1,
        eCOLLISION_UP = 2,
        eCOLLISION_DOWN = 4, ///< it stands
    };
};

using PxControllerCollisionFlags = std::uint8_t;

/// Something that stood in the way of a move.
struct PxControllerShapeHit : PxQueryHit
{
    PxVec3 dir; ///< in which the controller went
};

/// A character's way through a scene: it slides along walls, climbs steps and stops at steep slopes. Trigger shapes
/// do not stop it, nor does what has the same owner. It knows no gravity: that is part of the moves it is given. While
/// it stands and does not rise it keeps to ground that sinks away by no more than a step.
///
///     PxController* walker = PxController::create( scene, { .geometry = PxCapsuleGeometry{ 0.4f, 0.5f } } );
///     const bool stands = walker->move( velocity * seconds, filter ) & PxControllerCollisionFlag::eCOLLISION_DOWN;
class PxController
{
public:
    /// Null if the description is not valid. It lives until `release`, which has to come before the scene's end.
    static PxController* create( PxScene& scene, const PxControllerDesc& desc );
    void release();

    /// Takes the scene's locks by itself.
    PxControllerCollisionFlags move( const PxVec3& displacement, const PxQueryFilter& filter = {} );

    // The two halves of a move. Any number of controllers may plan at once, while the caller has the scene's read lock.
    // A plan holds until something moves through its bounds.
    void plan( const PxVec3& displacement, const PxQueryFilter& filter = {} );

    const PxBounds3& getPlanBounds() const { return m_plan.bounds; }

    PxControllerCollisionFlags carryOut();

    /// What the last move met, each shape once.
    std::span<const PxControllerShapeHit> getHits() const { return m_hits; }

    PxRigidActor* getActor() const { return m_actor; }

    const PxVec3& getPosition() const { return m_actor->getGlobalPose().p; }

    /// How far the ground that it stands on reaches above its foot, as the edge of a step does; negative if it does
    /// not stand.
    float getLedge() const { return m_ledge; }

    /// Puts it there without a way between. With the ledge that it had it stands there, and goes bowed where a roof is too
    /// low; else it makes its way out of what it is put into.
    void setPosition( const PxVec3& position, float ledge = -1 );

    /// From its centre down to the ground that it stands on.
    float getFootOffset() const;

private:
    struct Plan
    {
        PxVec3 position;
        PxControllerCollisionFlags flags = 0;
        float ledge = -1;
        float room = 0;
        PxBounds3 bounds; ///< of all that it has looked at
    };

    PxController( const PxControllerDesc& desc, PxRigidActor& actor );

    PxControllerDesc m_desc;
    PxRigidActor* m_actor;
    float m_ledge = -1;
    /// Above its feet, for one who goes bowed. Negative: one who was put where it stood has yet to look.
    float m_room = 0;
    Plan m_plan;
    std::vector<PxControllerShapeHit> m_hits;
};

} // namespace physx
