#include <vorl/physics/QueryFilter.h>

#include <platform/physx/PxShape.h>

namespace Vorl
{

using namespace physx;

PxQueryHitType::Enum QueryPreFilter( const PxFilterData& query, const PxFilterData& shape, PxHitFlags flags )
{
    if ( !( query.word0 & shape.word0 ) || query.word1 == shape.word1 ||
         ( shape.word2 != cNoExclusion && shape.word2 == query.word2 ) )
        return PxQueryHitType::eNONE;
    return flags & PxHitFlag::eMESH_MULTIPLE ? PxQueryHitType::eTOUCH : PxQueryHitType::eBLOCK;
}

PxQueryHitType::Enum DefaultQueryFilterCallback::preFilter(
    const PxFilterData& query, const PxShape* shape, const PxRigidActor*, PxHitFlags& flags )
{
    return QueryPreFilter( query, shape->getQueryFilterData(), flags );
}

} // namespace Vorl
