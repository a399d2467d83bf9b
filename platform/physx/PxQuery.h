#pragma once

#include "PxMath.h"

#include <cstdint>
#include <span>

/// What scene queries are asked with, and what they answer.
namespace physx
{

class PxRigidActor;
class PxShape;

/// Four words of a query or a shape, whose meaning is the filter's.
struct PxFilterData
{
    std::uint32_t word0 = 0, word1 = 0, word2 = 0, word3 = 0;

    bool operator==( const PxFilterData& ) const = default;
};

struct PxQueryHitType
{
    enum Enum
    {
        eNONE,  ///< the query does not see the shape
        eTOUCH, ///< it notes the hit and goes on
        eBLOCK, ///< it ends there
    };
};

struct PxHitFlag
{
    enum Enum : std::uint16_t
    {
        ePOSITION = 0x1,
        eNORMAL = 0x2,
        eDISTANCE = 0x4,
        eDEFAULT = ePOSITION | eNORMAL | eDISTANCE, ///< these are always told
        eMESH_MULTIPLE = 0x20,                      ///< a ray may meet one mesh several times
        eMTD = 0x200, ///< a sweep that starts inside tells the depth, as a negative distance, and the way out
        eENTERING = 0x8000, ///< a sweep that starts inside a shape hits it only if it leads deeper
    };
};

using PxHitFlags = std::uint16_t;

/// Overlaps tell only the actor and the shape.
struct PxQueryHit
{
    PxRigidActor* actor = nullptr;
    const PxShape* shape = nullptr;
    PxVec3 position;
    PxVec3 normal;
    float distance = 0;
};

/// Decides which shapes a query sees. It is asked with the scene locked.
class PxQueryFilterCallback
{
public:
    virtual PxQueryHitType::Enum preFilter( const PxFilterData& filterData, const PxShape* shape,
        const PxRigidActor* actor, PxHitFlags& flags ) = 0;

    /// Part of the interface; no query of this layer has a use for it.
    virtual PxQueryHitType::Enum postFilter( const PxFilterData&, const PxQueryHit& )
    {
        return PxQueryHitType::eTOUCH;
    }

    virtual ~PxQueryFilterCallback() = default;
};

/// Without a callback every shape blocks.
struct PxQueryFilter
{
    PxFilterData data;
    PxQueryFilterCallback* callback = nullptr;
};

/// The answer to one query: the nearest blocking hit, and the touches before it, nearest first. Where there are
/// more touches than room, the nearest are kept. Overlaps know only touches.
struct PxHitBuffer
{
    std::span<PxQueryHit> room; ///< given by the caller
    std::uint32_t nbTouches = 0;
    bool hasDroppedTouches = false;
    bool hasBlock = false;
    PxQueryHit block;

    std::span<PxQueryHit> getTouches() const { return room.first( nbTouches ); }
};

} // namespace physx
