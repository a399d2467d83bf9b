#include "Corners.h"

#include "Surface.h"

#include <algorithm>

#include <BulletCollision/CollisionShapes/btStaticPlaneShape.h>
#include <BulletCollision/NarrowPhaseCollision/btGjkEpaPenetrationDepthSolver.h>

namespace physx::detail
{

namespace
{

/// So many corners, spread widely, bear as well as all.
constexpr std::size_t cMostResting = MANIFOLD_CACHE_SIZE;

/// With more sides than a box it pays to look at the likeliest first.
constexpr std::size_t cManySides = 6;

/// What lies beyond the rim of a side by less is on it.
constexpr float cRim = 1e-5f;

/// An edge between triangles sticks out if the sine of its angle is more.
constexpr float cBend = 1e-3f;

/// The corners of a convex shape, and the radius that it has around them.
struct Corners
{
    explicit Corners( const btCollisionShape& shape )
    {
        switch ( shape.getShapeType() )
        {
        case SPHERE_SHAPE_PROXYTYPE:
            radius = static_cast<const btSphereShape&>( shape ).getRadius();
            room[0] = { 0, 0, 0 };
            points = { room, 1 };
            break;
        case CAPSULE_SHAPE_PROXYTYPE:
            radius = static_cast<const btCapsuleShape&>( shape ).getRadius();
            room[0] = { static_cast<const btCapsuleShape&>( shape ).getHalfHeight(), 0, 0 };
            room[1] = -room[0];
            points = { room, 2 };
            break;
        case BOX_SHAPE_PROXYTYPE:
            for ( int i = 0; i < 8; ++i )
                static_cast<const btBoxShape&>( shape ).getVertex( i, room[i] );
            points = room;
            break;
        case CONVEX_HULL_SHAPE_PROXYTYPE:
        {
            const auto& hull = static_cast<const btConvexHullShape&>( shape );
            points = { hull.getUnscaledPoints(), std::size_t( hull.getNumPoints() ) };
            break;
        }
        default: // what has sides only
            break;
        }
    }

    Corners( const Corners& ) = delete;

    btVector3 room[8];
    std::span<const btVector3> points;
    btScalar radius = 0;
};

/// The sides of a shape that corners may lie on.
struct Sides
{
    explicit Sides( const btCollisionShape& shape )
    {
        switch ( shape.getShapeType() )
        {
        case BOX_SHAPE_PROXYTYPE:
            for ( int i = 0; i < 6; ++i )
            {
                room[i].n[i / 2] = i % 2 ? 1.f : -1.f;
                room[i].d = -static_cast<const btBoxShape&>( shape ).getHalfExtentsWithMargin()[i / 2];
            }
            planes = faces = room;
            break;
        case CONVEX_HULL_SHAPE_PROXYTYPE:
            planes = faces = static_cast<const HullShape&>( shape ).sides;
            break;
        case STATIC_PLANE_PROXYTYPE:
            room[0] = { FromBullet( static_cast<const btStaticPlaneShape&>( shape ).getPlaneNormal() ),
                -static_cast<const btStaticPlaneShape&>( shape ).getPlaneConstant() };
            planes = faces = { room, 1 };
            break;
        case TRIANGLE_SHAPE_PROXYTYPE:
        {
            const btVector3* const vertices = static_cast<const btTriangleShape&>( shape ).m_vertices1;
            const PxCorners corners{
                FromBullet( vertices[0] ), FromBullet( vertices[1] ), FromBullet( vertices[2] ) };
            const auto makePlane = []( const PxVec3& normal, const PxVec3& point ) {
                return PxPlane{ normal, -normal.dot( point ) };
            };
            const PxVec3 front = GetNormal( corners );
            room[0] = makePlane( front, corners[0] );
            for ( int edge = 0; edge < 3; ++edge )
                room[edge + 1] =
                    makePlane( ( corners[( edge + 1 ) % 3] - corners[edge] ).cross( front ).getNormalized(),
                        corners[edge] );
            faces = { room, 1 };
            planes = { room, 4 };
            break;
        }
        default: // round, with corners only
            break;
        }
    }

    Sides( const Sides& ) = delete;

    bool AreTriangle() const { return faces.size() < planes.size(); }

    PxPlane room[6];
    std::span<const PxPlane> faces;
    std::span<const PxPlane> planes; ///< also those around a triangle, of which each holds an edge
};

float GetHeight( const PxPlane& plane, const btVector3& point )
{
    return plane.n.dot( FromBullet( point ) ) + plane.d;
}

/// Whether an edge of a triangle stands out from its surface, or is the rim.
bool SticksOut( const btCollisionObjectWrapper& triangle, const PxPlane& beside, int edge )
{
    const auto& surface = static_cast<const SurfaceShape&>( *triangle.m_parent->getCollisionShape() );
    const auto neighbour = GetNeighbour( surface.GetGeometry(), std::uint32_t( triangle.m_index ), edge );
    return !neighbour || GetNormal( *neighbour ).dot( beside.n ) > cBend;
}

/// Lays the corners of one shape on a side of another.
class Landing
{
public:
    Landing( const btCollisionObjectWrapper& body, const btCollisionObjectWrapper& ground, btScalar range )
        : m_body( body )
        , m_ground( ground )
        , m_corners( *body.getCollisionShape() )
        , m_sides( *ground.getCollisionShape() )
        , m_range( range )
    {
        if ( !m_corners.points.empty() )
            FindSide();
    }

    /// Tells the contacts. False if the two may have others.
    bool Tell( bool isBodyFirst, btManifoldResult& result ) const
    {
        if ( !m_side )
            return false;
        if ( m_lowest > m_range )
            return true;
        const btVector3 up = m_ground.getWorldTransform().getBasis() * ToBullet( m_side->n );
        Foot room[cMostResting];
        const std::span<const Foot> feet = PutDown( up, room );
        bool areAll = true;
        for ( const Foot& foot : feet )
        {
            const Foot* inner = foot.where == Place::Open ? FindInner( foot, feet ) : nullptr;
            areAll &= foot.where != Place::Open || ( inner && foot.height > -m_range );
            if ( foot.where != Place::On && !inner )
                continue;
            const auto [place, onGround, height, where] = inner ? PullIn( foot, *inner ) : foot;
            // Not as `result` takes in what Bullet finds: there is nothing to mend.
            if ( isBodyFirst )
                result.btManifoldResult::addContactPoint( up, place - up * height, height );
            else
                result.btManifoldResult::addContactPoint( -up, place, height );
        }
        return areAll;
    }

private:
    enum class Place
    {
        On,
        Beside, ///< on a neighbour, which sees to it
        Open    ///< where an edge may bear the body
    };

    /// What a corner bears on.
    struct Foot
    {
        btVector3 place, onGround; ///< in the world, and in the frame of the ground
        btScalar height;
        Place where;
    };

    std::span<const Foot> PutDown( const btVector3& up, Foot ( &feet )[cMostResting] ) const
    {
        const btVector3* chosen[cMostResting];
        const std::size_t count = ChooseLow( chosen );
        for ( std::size_t i = 0; i < count; ++i )
        {
            const btVector3 place = m_body.getWorldTransform()( *chosen[i] ) - up * m_corners.radius,
                            onGround = m_ground.getWorldTransform().invXform( place );
            const btScalar height = GetHeight( *chosen[i] );
            feet[i] = { place, onGround, height, Locate( onGround, height ) };
        }
        return { feet, count };
    }

    /// The nearest that lies on the side; null without any.
    static const Foot* FindInner( const Foot& outer, std::span<const Foot> feet )
    {
        const Foot* inner = nullptr;
        const auto getWay = [&]( const Foot& foot ) { return foot.onGround.distance2( outer.onGround ); };
        for ( const Foot& foot : feet )
            if ( foot.where == Place::On && ( !inner || getWay( foot ) < getWay( *inner ) ) )
                inner = &foot;
        return inner;
    }

    /// To the rim, where that bears a body whose corner is beyond it.
    Foot PullIn( const Foot& outer, const Foot& inner ) const
    {
        btScalar share = 1;
        for ( const PxPlane& plane : m_sides.planes )
        {
            const btScalar beyond = physx::detail::GetHeight( plane, outer.onGround );
            if ( &plane == m_side || beyond <= 0 )
                continue;
            const btScalar within = std::max( -physx::detail::GetHeight( plane, inner.onGround ), 0.f );
            share = std::min( share, within / ( within + beyond ) );
        }
        return { inner.place.lerp( outer.place, share ), inner.onGround.lerp( outer.onGround, share ),
            inner.height + ( outer.height - inner.height ) * share, Place::On };
    }

    /// The side that the body is farthest out of, or least deep in.
    void FindSide()
    {
        const btTransform toGround = m_ground.getWorldTransform().inverseTimes( m_body.getWorldTransform() );
        const auto getHeight = [&]( const PxPlane& side )
        { return physx::detail::GetHeight( side, toGround.getOrigin() ); };
        const std::span<const PxPlane> faces = m_sides.faces;
        if ( m_sides.AreTriangle() && getHeight( faces[0] ) < 0 )
            return; // it is behind it

        // Over the side that was looked at last, in the frame of the ground.
        btVector3 lowest;
        const auto lookAt = [&]( const PxPlane& side )
        {
            // Its own lowest corner is no higher than that one. This spares most sides the look at all corners.
            if ( m_side && physx::detail::GetHeight( side, lowest ) - m_corners.radius <= m_lowest )
                return;
            const btVector3 up = ToBullet( side.n ) * toGround.getBasis();
            const btVector3& corner = *std::ranges::min_element(
                m_corners.points, {}, [&]( const btVector3& point ) { return up.dot( point ); } );
            lowest = toGround( corner );
            const btScalar base = getHeight( side ) - m_corners.radius, height = base + up.dot( corner );
            if ( m_side && height <= m_lowest )
                return;
            m_side = &side;
            m_up = up;
            m_base = base;
            m_lowest = height;
        };
        if ( faces.size() > cManySides )
            lookAt( *std::ranges::max_element( faces, {}, getHeight ) );
        for ( const PxPlane& side : faces )
        {
            if ( m_side && m_lowest > m_range )
                return;
            lookAt( side );
        }
    }

    btScalar GetHeight( const btVector3& corner ) const { return m_up.dot( corner ) + m_base; }

    /// Those near the side, or where they are more, the outermost in four directions. Those belong to the body, so that
    /// they are the same in each step.
    std::size_t ChooseLow( const btVector3* ( &chosen )[cMostResting] ) const
    {
        std::size_t count = 0;
        for ( const btVector3& corner : m_corners.points )
            if ( GetHeight( corner ) <= m_range && count++ < cMostResting )
                chosen[count - 1] = &corner;
        if ( count <= cMostResting )
            return count;

        const btVector3 axis = std::abs( m_up.x() ) < 0.7f ? btVector3( 1, 0, 0 ) : btVector3( 0, 1, 0 );
        const btVector3 along = m_up.cross( axis ).normalized(), across = m_up.cross( along );
        // Askew, as the corners of a box would share the first place along its edges.
        const btVector3 first = along + across * 0.36f, second = across - along * 0.36f;
        const btVector3 directions[cMostResting] = { first, second, -first, -second };
        btScalar farthest[cMostResting] = { -PxMaxExtent, -PxMaxExtent, -PxMaxExtent, -PxMaxExtent };
        for ( const btVector3& corner : m_corners.points )
            if ( GetHeight( corner ) <= m_range )
                for ( std::size_t i = 0; i < cMostResting; ++i )
                    if ( const btScalar reach = directions[i].dot( corner ); reach > farthest[i] )
                    {
                        farthest[i] = reach;
                        chosen[i] = &corner;
                    }
        return cMostResting;
    }

    Place Locate( const btVector3& foot, btScalar height ) const
    {
        Place place = Place::On;
        for ( const PxPlane& plane : m_sides.planes )
        {
            if ( &plane == m_side )
                continue;
            const float beyond = physx::detail::GetHeight( plane, foot );
            if ( !m_sides.AreTriangle() && beyond > cRim )
                return Place::Open;
            // Near an edge that sticks out, the way back to its other side may be shorter.
            if ( !m_sides.AreTriangle() || beyond <= std::min( height, 0.f ) - cLowStep )
                continue;
            if ( SticksOut( m_ground, plane, int( &plane - m_sides.faces.data() ) - 1 ) )
                return Place::Open;
            if ( beyond > cRim && height < -m_range )
                return Place::Open; // it may have gone down a hole beyond the neighbour
            if ( beyond > cRim )
                place = Place::Beside;
        }
        return place;
    }

    const btCollisionObjectWrapper &m_body, &m_ground;
    const Corners m_corners;
    const Sides m_sides;
    const btScalar m_range;

    const PxPlane* m_side = nullptr;
    btVector3 m_up;      ///< its normal, in the frame of the body
    btScalar m_base = 0; ///< how high above it a corner at the body's origin would be
    btScalar m_lowest = 0;
};

/// Kept contacts turn with the body, and would push what is round on from behind: they go back to the side that faces
/// the other body.
void TurnBack( btPersistentManifold& contacts, const btCollisionObjectWrapper& side, bool isFirst )
{
    if ( contacts.getNumContacts() == 0 )
        return;
    const Corners corners( *side.getCollisionShape() );
    if ( corners.radius == 0 )
        return;
    const btScalar reach = corners.points[0].x();
    const btTransform &pose = side.getWorldTransform(),
                      &body = side.getCollisionObject()->getWorldTransform();
    for ( int i = 0; i < contacts.getNumContacts(); ++i )
    {
        btManifoldPoint& contact = contacts.getContactPoint( i );
        btVector3& point = isFirst ? contact.m_localPointA : contact.m_localPointB;
        const btVector3 core( std::clamp( pose.invXform( body( point ) ).x(), -reach, reach ), 0, 0 );
        const btVector3 out = contact.m_normalWorldOnB * ( isFirst ? -corners.radius : corners.radius );
        point = body.invXform( pose( core ) + out );
    }
}

struct Maker final : btCollisionAlgorithmCreateFunc
{
    btCollisionAlgorithm* CreateCollisionAlgorithm( btCollisionAlgorithmConstructionInfo& info,
        CornerAlgorithm::Side first, CornerAlgorithm::Side second ) override
    {
        void* room = info.m_dispatcher1->allocateCollisionAlgorithm( sizeof( CornerAlgorithm ) );
        return new ( room ) CornerAlgorithm( info, first, second );
    }
};

} // namespace

void CornerAlgorithm::Register( btCollisionDispatcher& dispatcher )
{
    static Maker maker;
    constexpr int cSolids[] = {
        SPHERE_SHAPE_PROXYTYPE, CAPSULE_SHAPE_PROXYTYPE, BOX_SHAPE_PROXYTYPE, CONVEX_HULL_SHAPE_PROXYTYPE };
    for ( const int solid : cSolids )
    {
        for ( const int other : cSolids )
            if ( solid != other || solid == CAPSULE_SHAPE_PROXYTYPE || solid == CONVEX_HULL_SHAPE_PROXYTYPE )
                dispatcher.registerCollisionCreateFunc( solid, other, &maker );
        dispatcher.registerCollisionCreateFunc( solid, TRIANGLE_SHAPE_PROXYTYPE, &maker );
        dispatcher.registerCollisionCreateFunc( solid, STATIC_PLANE_PROXYTYPE, &maker );
        dispatcher.registerCollisionCreateFunc( STATIC_PLANE_PROXYTYPE, solid, &maker );
    }
}

CornerAlgorithm::CornerAlgorithm( const btCollisionAlgorithmConstructionInfo& info, Side first, Side second )
    : CornerAlgorithm( info, first, second,
          info.m_manifold ? *info.m_manifold
                          : *info.m_dispatcher1->getNewManifold(
                                first->getCollisionObject(), second->getCollisionObject() ) )
{
}

CornerAlgorithm::CornerAlgorithm( const btCollisionAlgorithmConstructionInfo& info, Side first, Side second,
    btPersistentManifold& contacts )
    : btConvexConvexAlgorithm(
          &contacts, info, first, second,
          []
          {
              static btGjkEpaPenetrationDepthSolver solver;
              return &solver;
          }(),
          0, 0 )
    , m_contacts( contacts )
    , m_ownsContacts( !info.m_manifold )
{
}

CornerAlgorithm::~CornerAlgorithm()
{
    if ( m_ownsContacts )
        m_dispatcher->releaseManifold( &m_contacts );
}

void CornerAlgorithm::getAllContactManifolds( btManifoldArray& manifolds )
{
    if ( m_ownsContacts )
        manifolds.push_back( &m_contacts );
}

void CornerAlgorithm::processCollision(
    Side first, Side second, const btDispatcherInfo& info, btManifoldResult* result )
{
    result->setPersistentManifold( &m_contacts );
    TurnBack( m_contacts, *first, true );
    TurnBack( m_contacts, *second, false );
    if ( m_ownsContacts )
        result->refreshContactPoints();
    const btScalar range = m_contacts.getContactBreakingThreshold();
    if ( Landing( *first, *second, range ).Tell( true, *result ) ||
         Landing( *second, *first, range ).Tell( false, *result ) )
        return;
    btConvexConvexAlgorithm::processCollision( first, second, info, result );
}

} // namespace physx::detail
