#include "Pushes.h"

#include "World.h"

#include <utility>

namespace physx::detail
{

namespace
{

/// The centre of a body is put so far from what has gone over it at most: then it does not stick there.
constexpr float cMostRoom = 5e-3f;

} // namespace

std::vector<Body*> FindPushed( World& world, std::span<Body* const> steered )
{
    std::vector<Body*> pushed;
    if ( std::ranges::none_of( steered, []( const Body* body ) { return body->push > 0; } ) )
        return pushed;
    const btBroadphasePairArray& pairs = world.pairs.getOverlappingPairArray();
    for ( int i = 0; i < pairs.size(); ++i )
    {
        const btBroadphaseProxy &a = *pairs[i].m_pProxy0, &b = *pairs[i].m_pProxy1;
        // Looking at the bodies would take most of the time.
        if ( !( ( a.m_collisionFilterGroup | b.m_collisionFilterGroup ) &
                 btBroadphaseProxy::KinematicFilter ) )
            continue;
        Body *body = &Body::Of( a ), *pusher = &Body::Of( b );
        if ( body->push > 0 )
            std::swap( body, pusher );
        // The contacts see to what is slow.
        if ( !( pusher->push > 0 ) || !body->isActive() || !pusher->Reaches( *body ) ||
             !( pusher->push > body->GetSlowWay() || body->isPressed || body->IsFast() ) )
            continue;
        if ( body->pushers.empty() )
            pushed.push_back( body );
        body->pushers.push_back( pusher );
    }
    return pushed;
}

PxVec3 FindWayBack( const QueryTree& tree, const Body& body, const BodyShape& solid, const PxTransform& pose,
    bool slides, PxVec3& normal )
{
    const PxVec3 from = body.actor->getGlobalPose().transform( solid.pose.p ),
                 to = pose.transform( solid.pose.p );
    const float room = std::min( solid.innerRadius * cSweptRadius, cMostRoom );
    PxVec3 back;
    std::pair first( 1.f, PxVec3() ); // the same in any order
    for ( const Body* pusher : body.pushers )
    {
        // What is carried has been taken along all the way.
        const PxTransform& end = pusher->actor->getGlobalPose();
        const bool isCarried = body.IsCarriedBy( *pusher );
        const PxTransform before = isCarried ? end : pusher->reached,
                          now = isCarried ? end : pusher->GetActorPose();
        const PxVec3 start = before.transformInv( from ),
                     way = now.transformInv( to ) - start; // as seen from there
        const float length = way.magnitude();
        const auto note = [&]( const PxQueryHit& hit )
        {
            const PxVec3 facing = now.q.rotate( hit.normal );
            const std::pair found( hit.distance / length, facing );
            if ( !( found.first > 0 && found < first ) ) // it began inside
                return;
            first = found;
            normal = slides ? facing : normal;
            const PxVec3 rest = now.q.rotate( way ) * ( 1 - found.first );
            back = facing * room - ( slides ? facing * rest.dot( facing ) : rest );
        };
        PxBounds3 bounds;
        bounds.include( end.transform( start ) );
        bounds.include( end.transform( start + way ) );
        if ( length > 0 )
            tree.VisitShapes( bounds,
                [&]( const PxShape& shape )
                {
                    if ( shape.getActor() == pusher->actor && !shape.isTrigger() )
                        Raycast( { start, way / length, length }, shape.getGeometry(), shape.getLocalPose(),
                            note );
                } );
    }
    return back;
}

} // namespace physx::detail
