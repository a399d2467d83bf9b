#include "Body.h"

#include <btBulletCollisionCommon.h>

namespace physx::detail
{

namespace
{

/// What moves less, by mass, for so long may sleep.
constexpr float cDefaultSleepEnergy = 0.08f;
constexpr float cSecondsToSleep = 2;

/// Small balls and capsules turn fast however slowly they roll: they rest as one of this radius does, or they would go to
/// and fro in a hollow for ever, and one that trembles would keep a whole heap awake.
constexpr float cLeastRestingRadius = 0.075f;

/// The rest that is lost by a step with just too much energy; more costs more. A thrown body is slow for less
/// than this at the top of its way.
constexpr float cTwitchSeconds = 0.15f;

/// Up to so many shapes of one body are searched without a tree.
constexpr std::size_t cFewShapes = 8;

std::unique_ptr<btCompoundShape> Join( std::span<const BodyShape> shapes, const PxTransform& frame )
{
    auto compound = std::make_unique<btCompoundShape>( shapes.size() > cFewShapes );
    for ( const BodyShape& part : shapes )
        compound->addChildShape( ToBullet( frame.getInverse() * part.pose ), part.shape.get() );
    return compound;
}

} // namespace

Body::Body( PxRigidActor& owner, const PxActorDesc& desc )
    : btRigidBody( 0, nullptr, nullptr )
    , actor( &owner )
    , name( desc.name )
    , contacts( desc.contacts )
    , m_linearRate( desc.linearDamping )
    , m_angularRate( desc.angularDamping )
{
    for ( const PxShapeDesc& shape : desc.shapes )
        if ( !shape.isTrigger )
            m_solids.emplace_back( shape );
    if ( m_solids.size() == 1 )
        m_frame = m_solids[0].pose;
    setFriction( desc.material.friction );
    setRestitution( desc.material.restitution );

    if ( desc.kind == PxActorKind::eKINEMATIC )
        setCollisionFlags( getCollisionFlags() | CF_KINEMATIC_OBJECT );
    if ( desc.kind == PxActorKind::eDYNAMIC )
    {
        if ( m_solids.empty() )
            Weigh( desc, std::vector<BodyShape>( desc.shapes.begin(), desc.shapes.end() ) );
        else
            Weigh( desc, m_solids );
        const float sleepSpeed =
            std::sqrt( 2 * ( desc.sleepThreshold > 0 ? desc.sleepThreshold : cDefaultSleepEnergy ) );
        const int type = m_solids.size() == 1 ? m_solids[0].shape->getShapeType() : INVALID_SHAPE_PROXYTYPE;
        float ease = 1;
        if ( type == SPHERE_SHAPE_PROXYTYPE || type == CAPSULE_SHAPE_PROXYTYPE )
            ease = std::max(
                ease, cLeastRestingRadius / std::max( m_solids[0].innerRadius, m_solids[0].outerRadius ) );
        setSleepingThresholds( sleepSpeed, 2 * sleepSpeed * ease );
        setLinearVelocity( ToBullet( desc.linearVelocity ) );
        setAngularVelocity( ToBullet( desc.angularVelocity ) );
        setDeactivationTime( desc.restSeconds );
        if ( desc.isSleeping )
        {
            Halt();
            forceActivationState( ISLAND_SLEEPING );
        }
    }

    if ( m_solids.empty() )
    {
        m_whole = std::make_unique<btEmptyShape>();
        contacts.groups = 0;
    }
    else if ( m_solids.size() > 1 || m_frame != m_solids[0].pose )
        m_whole = Join( m_solids, m_frame );
    setCollisionShape( m_whole ? m_whole.get() : m_solids[0].shape.get() );
    m_inverseFrame = ToBullet( m_frame.getInverse() );
    for ( const BodyShape& solid : m_solids )
    {
        m_slowWay = std::min( m_slowWay, solid.GetSlowWay() );
        m_reach = std::max( m_reach, solid.pose.p.magnitude() + solid.outerRadius );
    }
    SetActorPose( desc.pose );
}

bool Body::Meets( const Body& other ) const
{
    const int dynamicCount = !isStaticOrKinematicObject() + !other.isStaticOrKinematicObject();
    const bool haveOneOwner = contacts.owner != 0 && contacts.owner == other.contacts.owner;
    return ( contacts.groups & other.contacts.meets ) && ( other.contacts.groups & contacts.meets ) &&
           dynamicCount >= ( haveOneOwner ? 2 : 1 );
}

bool Body::Reaches( const Body& other ) const
{
    const btBroadphaseProxy &a = *getBroadphaseHandle(), &b = *other.getBroadphaseHandle();
    const btVector3 room( push, push, push );
    return TestAabbAgainstAabb2( a.m_aabbMin - room, a.m_aabbMax + room, b.m_aabbMin, b.m_aabbMax );
}

void Body::Damp( float seconds )
{
    setLinearVelocity( getLinearVelocity() * std::exp( -m_linearRate * seconds ) );
    setAngularVelocity( getAngularVelocity() * std::exp( -m_angularRate * seconds ) );
}

void Body::Halt()
{
    setLinearVelocity( { 0, 0, 0 } );
    setAngularVelocity( { 0, 0, 0 } );
}

btVector3 Body::ToSpin( const btVector3& angularVelocity ) const
{
    const btVector3 own = angularVelocity * getWorldTransform().getBasis();
    const auto divide = []( float value, float ease ) { return ease > 0 ? value / ease : 0; };
    return { divide( own.x(), m_ease.x() ), divide( own.y(), m_ease.y() ), divide( own.z(), m_ease.z() ) };
}

btVector3 Body::GetWobble( float seconds ) const
{
    const bool isEven = m_ease.x() == m_ease.y() && m_ease.y() == m_ease.z();
    return isEven ? btVector3( 0, 0, 0 ) : computeGyroscopicImpulseImplicit_Body( seconds );
}

bool Body::IsFast() const
{
    const PxTransform& from = actor->getGlobalPose();
    const float turn = std::sqrt( std::max( 2 - 2 * std::abs( reached.q.dot( from.q ) ), 0.f ) );
    return !( ( reached.p - from.p ).magnitude() + 2 * m_reach * turn <= m_slowWay );
}

void Body::CountRest( float seconds )
{
    const auto getShare = []( const btVector3& velocity, float limit )
    { return velocity.length2() / ( limit * limit ); };
    const float energy = std::max( getShare( getLinearVelocity(), getLinearSleepingThreshold() ),
        getShare( getAngularVelocity(), getAngularSleepingThreshold() ) );
    const bool isSlow = energy < 1;
    const float rest = getDeactivationTime() + ( isSlow ? seconds : -cTwitchSeconds * energy );
    setDeactivationTime( rest > 0 ? std::min( rest, cSecondsToSleep ) : 0 );
    if ( !isSlow )
        setActivationState( ACTIVE_TAG );
    else if ( rest >= cSecondsToSleep )
        setActivationState( WANTS_DEACTIVATION );
}

void Body::Weigh( const PxActorDesc& desc, std::span<const BodyShape> shapes )
{
    float volume = 0;
    for ( const BodyShape& part : shapes )
        volume += part.volume;
    const float mass = desc.density > 0 ? desc.density * volume : desc.mass;

    btVector3 inertia;
    if ( shapes.size() == 1 )
    {
        m_frame = shapes[0].pose;
        shapes[0].shape->calculateLocalInertia( mass, inertia );
    }
    else
    {
        std::vector<float> masses;
        for ( const BodyShape& part : shapes )
            masses.push_back( mass * part.volume / volume );
        btTransform principal;
        Join( shapes, {} )->calculatePrincipalAxisTransform( masses.data(), principal, inertia );
        m_frame = FromBullet( principal );
    }
    if ( !desc.inertia.isZero() )
    {
        const btMatrix3x3 turn = ToBullet( m_frame ).getBasis();
        const btMatrix3x3 aboutActor = turn.scaled( inertia ).timesTranspose( turn );
        for ( int axis = 0; axis < 3; ++axis )
            inertia[axis] = desc.inertia[axis] > 0 ? desc.inertia[axis] : aboutActor[axis][axis];
        m_frame.q = {};
    }
    setMassProps( mass, inertia );
    for ( int axis = 0; axis < 3; ++axis )
        m_ease[axis] = std::sqrt( getInvInertiaDiagLocal()[axis] );
}

} // namespace physx::detail
