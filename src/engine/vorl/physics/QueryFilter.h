#pragma once

#include <platform/physx/PxQuery.h>
#include <vorl/entity/Entity.h>

/// Which shapes a query sees. Of the four filter words, the first holds groups: those that a query wants, or that
/// of a shape. The second is an owner, whose shapes its own queries do not see. A shape with a third word other
/// than cNoExclusion is hidden from queries that have the same.
///
///     rays->Raycast( muzzle, forward, 100, 1, MakeQueryFilter( GetPhysicsGroupBit( enemies ), shooter ), nullptr );
namespace Vorl
{

inline constexpr std::uint32_t cNoExclusion = 0xFFFFFFFF;

/// Never 0xFFFFFFFF, and 0 only for the invalid entity: queries without an owner carry either.
constexpr std::uint32_t GetPhysicsOwnerId( Entity ent )
{
    return ent.GetId() + 1;
}

/// The words of a shape, or of a query that sees these groups but not the owner.
constexpr physx::PxFilterData MakeQueryFilter( std::uint32_t groups, Entity owner = {} )
{
    return { groups, GetPhysicsOwnerId( owner ), cNoExclusion, 0 };
}

/// What a query sees is a touch if it wants several hits, and else blocks it.
physx::PxQueryHitType::Enum QueryPreFilter(
    const physx::PxFilterData& query, const physx::PxFilterData& shape, physx::PxHitFlags flags );

/// QueryPreFilter for single queries. It has no state, so one serves any number of threads.
class DefaultQueryFilterCallback final : public physx::PxQueryFilterCallback
{
public:
    physx::PxQueryHitType::Enum preFilter( const physx::PxFilterData& query, const physx::PxShape* shape,
        const physx::PxRigidActor* actor, physx::PxHitFlags& flags ) override;
};

using CharacterControllerFilterCallback = DefaultQueryFilterCallback;

} // namespace Vorl
