#include <vorl/physics/PhysicsSystem.h>

#include <vorl/component/MotionEvents.h>
#include <vorl/physics/CharacterControllerComponent.h>
#include <vorl/physics/PhysicsActors.h>
#include <vorl/physics/PhysicsComponent.h>
#include <vorl/physics/PhysicsVariables.h>
#include <vorl/physics/QueryFilter.h>
#include <vorl/physics/physx/PhysxUtils.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/world/ParentComponent.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

using namespace physx;

static const bool s_filed = FilePlainSystems<PhysicsSystem>();

void PhysicsSystem::Init( World& world )
{
    SetAccess( world.GetSignature<PhysicsComponent, TransformComponent>(),
        world.GetSignature<ParentComponent, SkeletonComponent, AnimatedCollisionDesc,
            CharacterControllerComponent>() );
    m_scene.GetPxScene().userData = &world;
    m_animatedCollisions.emplace( world, m_scene.GetPxScene() );
    m_replacements.emplace();
}

void PhysicsSystem::Deinit()
{
    m_replacements.reset();
    m_animatedCollisions.reset();
    GetWorld().GetStore().Visit<PhysicsComponent>(
        []( Entity, PhysicsComponent& physics ) { physics.ReleaseBodies(); } );
}

void PhysicsSystem::Save( SerializationArchive& archive )
{
    archive.Serialize( "left_over", m_leftOver );
    const std::vector<char> snapshot = m_scene.GetPxScene().takeSnapshot();
    Vector<std::uint8_t> bytes( snapshot.begin(), snapshot.end() );
    archive.SerializeBytes( "scene", bytes );
}

void PhysicsSystem::Load( SerializationArchive& archive )
{
    archive.Serialize( "left_over", m_leftOver );
    m_snapshot.clear();
    archive.SerializeBytes( "scene", m_snapshot );

    // Those who come before this system in the first frame find the bodies too. Bones are not there yet.
    World& world = GetWorld();
    const auto followsBone = []( const PhysicsObjectDesc& object )
    { return !object.associated_bone.empty(); };
    world.Visit<PhysicsComponent>(
        [&]( Entity ent, PhysicsComponent& physics )
        {
            if ( std::ranges::none_of( physics.m_desc.objects, followsBone ) )
                FollowEntity( ent, physics );
        } );
    RestoreScene();
}

void PhysicsSystem::RestoreScene()
{
    const std::span bytes( reinterpret_cast<const char*>( m_snapshot.data() ), m_snapshot.size() );
    if ( bytes.empty() || m_scene.GetPxScene().restoreSnapshot( bytes ) )
        return;
    Assert( "The saved contacts of the physics are damaged, and are found anew" );
    m_snapshot.clear();
}

void PhysicsSystem::Update( float deltaTime )
{
    m_snapshot = Vector<std::uint8_t>();
    World& world = GetWorld();
    const PhysicsSettings settings = GetPhysicsSettings();
    m_scene.GetPxScene().setGravity( { 0, -settings.gravity, 0 } );

    ReleaseOutdatedBodies();
    m_movers.clear();
    // Most are where they were. The others are seen to in their order.
    world.VisitParallel<PhysicsComponent>( [this]( Entity ent, PhysicsComponent& physics )
        { physics.m_hasStayed = HasStayed( ent, physics ); } );
    world.Visit<PhysicsComponent>(
        [&]( Entity ent, PhysicsComponent& physics )
        {
            const bool wasMoved = !physics.m_hasStayed && FollowEntity( ent, physics );
            if ( std::ranges::none_of( physics.m_objects, &PhysicsObject::isDynamic ) )
                return;
            const auto* link = world.GetComponent<const ParentComponent>( ent );
            m_movers.push_back( { ent, &physics, wasMoved, link ? link->depth : 0 } );
        } );
    m_animatedCollisions->Update();
    for ( const ComponentMask& tag :
        { world.GetSignature<PhysicsDynamicComponent>(), world.GetSignature<PhysicsKinematicComponent>(),
            world.GetSignature<PhysicsStaticComponent>() } )
        world.GetStore().VisitStorageGroups( tag, world.GetSignature<PhysicsComponent>(),
            [&]( DefaultEcsGroup& group ) { group.ForEach<>( [&]( Entity ent ) { RecordTags( ent ); } ); } );

    const float due = std::fmax( m_leftOver + deltaTime, 0.f ) / settings.stepSeconds;
    const int steps = int( std::min( due, float( cMaxPhysicsSteps ) ) );
    const float share = std::isfinite( due ) ? due - std::floor( due ) : 0;
    m_leftOver = share * settings.stepSeconds;
    m_scene.GetPxScene().simulate( settings.stepSeconds, steps, share );
    // A parent takes its children along, who then go to where their own bodies are.
    std::ranges::stable_sort( m_movers, {}, &Mover::depth );
    for ( const Mover& mover : m_movers )
        FollowBody( mover, share );
}

void PhysicsSystem::ReleaseOutdatedBodies()
{
    const Vector<IdString> names = m_replacements->Take();
    if ( names.empty() )
        return;
    const auto isOutdated = [&]( const SharedPtr<const PhysicsShape>& shape )
    {
        const auto* mesh = shape ? shape->As<PhysicsMeshShape>() : nullptr;
        const auto* field = shape ? shape->As<PhysicsHeightFieldShape>() : nullptr;
        return ( mesh && std::ranges::count( names, mesh->mesh ) ) ||
               ( field && std::ranges::count( names, field->mesh ) );
    };
    GetWorld().Visit<PhysicsComponent>(
        [&]( Entity, PhysicsComponent& physics )
        {
            if ( physics.m_owner.IsValid() &&
                 std::ranges::any_of( physics.m_desc.objects, [&]( const PhysicsObjectDesc& object )
                     { return std::ranges::any_of( object.Shapes, isOutdated ); } ) )
                physics.ReleaseToWake();
        } );
}

static bool FollowsBone( const PhysicsObject& object )
{
    return !object.bone.IsEmpty();
}

bool PhysicsSystem::HasStayed( Entity ent, const PhysicsComponent& physics ) const
{
    if ( physics.m_owner != ent || physics.m_carrier.IsValid() || physics.m_vehicle.IsValid() ||
         std::ranges::any_of( physics.m_objects, FollowsBone ) )
        return false;
    const auto [transform, link] =
        GetWorld().GetComponents<const TransformComponent, const ParentComponent>( ent );
    if ( link ) // the way up the parents brings them up to date
        return false;
    const Math::Transform place = transform ? transform->local : Math::Transform();
    return place.position == physics.m_place.position && place.orientation == physics.m_place.orientation &&
           place.scale == physics.m_place.scale;
}

bool PhysicsSystem::FollowEntity( Entity ent, PhysicsComponent& physics )
{
    const Math::Transform place = GetPlace( GetWorld(), ent );
    bool wasMoved =
        place.position != physics.m_place.position || place.orientation != physics.m_place.orientation;
    // What lies still has no new carrier, or one that sleeps.
    const bool isNew = physics.m_owner != ent;
    const Entity carrier =
        isNew || wasMoved || physics.m_carrier.IsValid() ? FindCarrier( ent, physics ) : Entity();
    if ( isNew || carrier != physics.m_carrier ||
         ( place.scale != physics.m_place.scale && !IsSameScale( place.scale, physics.m_place.scale ) ) )
    {
        if ( physics.m_owner.IsValid() )
            physics.ReleaseToWake();
        physics.CreateBodies( m_scene.GetPxScene(), ent, carrier, place,
            GetWorld().GetComponent<const SkeletonComponent>( ent ) );
        RecordTags( ent );
        wasMoved = false;
    }
    else if ( wasMoved )
        TakeAlong( physics, place );
    BoardVehicle( ent, physics, wasMoved );

    if ( wasMoved || std::ranges::any_of( physics.m_objects, FollowsBone ) )
        PlaceFollowers( ent, physics );
    return wasMoved;
}

/// The nearest above an entity that is accepted, if any.
static Entity FindAbove( const World& world, Entity ent, const auto& accepts )
{
    Entity found;
    world.GetHierarchy().VisitParents( ent,
        [&]( Entity parent )
        {
            if ( accepts( parent ) )
                found = parent;
            return !found.IsValid();
        } );
    return found;
}

Entity PhysicsSystem::FindCarrier( Entity ent, const PhysicsComponent& physics ) const
{
    if ( physics.DescribesDynamicBody() )
        return {};
    return FindAbove( GetWorld(), ent,
        [&]( Entity parent )
        {
            const auto [above, character] =
                GetWorld().GetComponents<const PhysicsComponent, const CharacterControllerComponent>(
                    parent );
            return character || ( above && above->DescribesDynamicBody() );
        } );
}

void PhysicsSystem::BoardVehicle( Entity ent, PhysicsComponent& physics, bool wasMoved )
{
    const auto [transform, link] =
        GetWorld().GetComponents<const TransformComponent, const ParentComponent>( ent );
    const Math::Transform local = transform ? transform->local : Math::Transform();
    const Math::Transform before = std::exchange( physics.m_local, local );
    const bool isDynamic = physics.DescribesDynamicBody();
    // What is moved within its parent, as a lift, drags along what it touches. In some frames it may rest.
    if ( wasMoved )
        physics.m_movesByItself =
            local.position != before.position || local.orientation != before.orientation;
    const bool isFixed = link && link->attachment.empty() && !physics.m_movesByItself;
    const Entity vehicle = isDynamic || isFixed ? FindVehicle( ent ) : Entity();
    if ( vehicle == physics.m_vehicle )
        return;
    physics.m_vehicle = vehicle;
    for ( const PhysicsObject& object : physics.m_objects )
        if ( object.isDynamic == isDynamic && !FollowsBone( object ) )
            object.actor->setCarrier( GetPhysicsOwnerId( vehicle ) );
}

Entity PhysicsSystem::FindVehicle( Entity ent ) const
{
    const auto isKinematic = []( const PhysicsObject& object )
    { return object.actor->getKind() == PxActorKind::eKINEMATIC; };
    const Entity found = FindAbove( GetWorld(), ent,
        [&]( Entity parent )
        {
            const auto* above = GetWorld().GetComponent<const PhysicsComponent>( parent );
            return above && !above->DescribesDynamicBody() &&
                   std::ranges::any_of( above->GetObjects(), isKinematic );
        } );
    return found.IsValid() ? found : GetWorld().GetHierarchy().GetParent( ent );
}

void PhysicsSystem::TakeAlong( PhysicsComponent& physics, const Math::Transform& place )
{
    const PxTransform pose = ToPx( place ), shift = pose * ToPx( physics.m_place ).getInverse();
    bool isFirst = true;
    for ( const PhysicsObject& object : physics.m_objects )
        if ( object.isDynamic )
            object.actor->setGlobalPose(
                std::exchange( isFirst, false ) ? pose : shift * object.actor->getGlobalPose() );
    physics.m_place = { place.orientation, place.position, physics.m_place.scale };
}

void PhysicsSystem::PlaceFollowers( Entity ent, PhysicsComponent& physics )
{
    const auto* skeleton = GetWorld().GetComponent<const SkeletonComponent>( ent );
    for ( const PhysicsObject& object : physics.m_objects )
    {
        if ( object.isDynamic )
            continue;
        const PxTransform pose = GetBonePose( physics.m_place, skeleton, object.bone );
        if ( object.actor->getKind() == PxActorKind::eKINEMATIC )
            object.actor->setKinematicTarget( pose );
        else if ( pose != object.actor->getGlobalPose() )
            object.actor->setGlobalPose( pose );
    }
}

void PhysicsSystem::FollowBody( const Mover& mover, float share )
{
    PhysicsComponent& physics = *mover.physics;
    bool isFirst = true;
    for ( PhysicsObject& object : physics.m_objects )
    {
        if ( !object.isDynamic )
            continue;
        const bool isSleeping = object.actor->isSleeping();
        const bool wasSleeping = std::exchange( object.wasSleeping, isSleeping );
        if ( isSleeping && !wasSleeping )
            GetCommandBuffer().SendEventToBoth( PhysicsSleepEvent{ { mover.ent } } );
        if ( !std::exchange( isFirst, false ) || ( isSleeping && wasSleeping ) )
            continue;
        // An entity that is moved every frame would take its body back by the rest of the step each time.
        const PxTransform pose = object.actor->getInterpolatedPose( mover.wasMoved ? 1 : share );
        const Math::Transform place = SetPlace( GetWorld(), mover.ent, FromPx( pose.p ), FromPx( pose.q ) );
        physics.m_place = { place.orientation, place.position, physics.m_place.scale };
        if ( physics.m_objects.size() > 1 )
            PlaceFollowers( mover.ent, physics );
    }
}

template<class Tag>
static void FitTag( World& world, Entity ent, PxActorKind kind )
{
    const auto* physics = world.GetComponent<const PhysicsComponent>( ent );
    const auto isOfKind = [&]( const PhysicsObject& object ) { return object.actor->getKind() == kind; };
    if ( physics && std::ranges::any_of( physics->GetObjects(), isOfKind ) )
        world.AddComponent<Tag>( ent );
    else
        world.RemoveComponents<Tag>( ent );
}

void PhysicsSystem::RecordTags( Entity ent )
{
    GetCommandBuffer().Record(
        [ent]( World& world )
        {
            FitTag<PhysicsDynamicComponent>( world, ent, PxActorKind::eDYNAMIC );
            FitTag<PhysicsKinematicComponent>( world, ent, PxActorKind::eKINEMATIC );
            FitTag<PhysicsStaticComponent>( world, ent, PxActorKind::eSTATIC );
        } );
}

} // namespace Vorl
