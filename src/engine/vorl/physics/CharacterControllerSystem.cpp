#include <vorl/physics/CharacterControllerSystem.h>

#include <vorl/physics/CharacterControllerComponent.h>
#include <vorl/physics/PhysicsActors.h>
#include <vorl/physics/PhysicsComponent.h>
#include <vorl/physics/PhysicsGroupIds.h>
#include <vorl/physics/PhysicsMaterials.h>
#include <vorl/physics/PhysicsSystem.h>
#include <vorl/physics/PhysicsVariables.h>
#include <vorl/physics/physx/PhysxUtils.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/world/ParentComponent.h>
#include <vorl/world/RunInParallel.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

using namespace physx;

static const bool s_filed = FilePlainSystems<CharacterControllerSystem>();

/// From the entity to the centre of its controller.
static PxVec3 GetCenterOffset(
    const CharacterControllerDesc& desc, const Math::Vector3& scale, const PxController& controller )
{
    return ToPx( desc.position * scale ) + PxVec3{ 0, desc.feet_mode ? controller.getFootOffset() : 0, 0 };
}

/// From the entity down to where its controller stands.
static float GetFeetDepth(
    const CharacterControllerDesc& desc, const Math::Vector3& scale, const PxController& controller )
{
    return ( desc.feet_mode ? 0 : controller.getFootOffset() ) - desc.position.y * scale.y;
}

static PxGeometryHolder MakeGeometry( const CharacterControllerDesc& desc, const Math::Vector3& scale )
{
    if ( desc.type != CharacterControllerDesc::CAPSULE )
        return PxGeometryHolder( PxBoxGeometry{ ToPx( desc.size ) / 2 } ).scaled( ToPx( scale ) );
    // The capsule's x axis will point up.
    return PxGeometryHolder( PxCapsuleGeometry{ desc.radius, desc.height / 2 } )
        .scaled( { scale.y, scale.x, scale.z } );
}

void CharacterControllerSystem::Init( World& world )
{
    // The controllers' bodies are in the scene, which PhysicsComponent stands for.
    SetAccess( world.GetSignature<CharacterControllerComponent, PhysicsComponent, TransformComponent>(),
        world.GetSignature<ParentComponent, SkeletonComponent>() );
    RunAfter( Vorl::GetTypeName<PhysicsSystem>() );
}

void CharacterControllerSystem::Deinit()
{
    GetWorld().GetStore().Visit<CharacterControllerComponent>(
        []( Entity, CharacterControllerComponent& character ) { character.ReleaseController(); } );
}

/// Those who are saved with the ledge of where they stood before.
static constexpr char cPutElsewhereKey[] = "put_elsewhere";

void CharacterControllerSystem::Save( SerializationArchive& archive )
{
    Vector<Entity> putElsewhere;
    GetWorld().Visit<const CharacterControllerComponent>(
        [&]( Entity ent, const CharacterControllerComponent& character )
        {
            if ( character.IsPutElsewhere( GetPlace( GetWorld(), ent ).position ) )
                putElsewhere.push_back( ent );
        } );
    if ( !putElsewhere.empty() )
        archive.Serialize( cPutElsewhereKey, putElsewhere );
}

void CharacterControllerSystem::Load( SerializationArchive& archive )
{
    Vector<Entity> putElsewhere;
    archive.Serialize( cPutElsewhereKey, putElsewhere );
    for ( const Entity ent : putElsewhere )
        if ( auto* character = GetWorld().GetComponent<CharacterControllerComponent>( ent ) )
            character->m_ledge = -1;
    Update( 0 ); // makes the controllers, so that they are found from the start of the first frame
    if ( auto* physics = GetWorld().FindSystem<PhysicsSystem>() )
        physics->RestoreScene();
}

void CharacterControllerSystem::Update( float deltaTime )
{
    World& world = GetWorld();
    if ( !m_scene )
    {
        auto* physics = world.FindSystem<PhysicsSystem>();
        if ( !physics )
            return; // the schedule has reported it
        m_scene = &physics->GetScene().GetPxScene();
    }
    const PhysicsSettings settings = GetPhysicsSettings();
    const float seconds = std::min( deltaTime, cMaxPhysicsSteps * settings.stepSeconds );
    world.Visit<CharacterControllerComponent>(
        [&]( Entity ent, CharacterControllerComponent& character ) { FollowEntity( ent, character ); } );
    m_moves.clear();
    world.Visit<CharacterControllerComponent>(
        [&]( Entity ent, CharacterControllerComponent& character )
        {
            if ( !character.m_controller || seconds <= 0 )
                return;
            float& fall = character.m_fallSpeed;
            fall = character.m_desc.gravity_affected ? fall + settings.gravity * seconds : 0;
            m_moves.push_back(
                { ent, &character, ( ToPx( character.velocity ) - PxVec3{ 0, fall, 0 } ) * seconds } );
        } );

    constexpr std::size_t cChunk = 8;
    {
        const PxSceneReadLock lock( *m_scene );
        RunInParallel( ( m_moves.size() + cChunk - 1 ) / cChunk,
            [&]( std::size_t chunk )
            {
                const std::size_t first = chunk * cChunk, last = std::min( first + cChunk, m_moves.size() );
                for ( std::size_t i = first; i < last; ++i )
                    Plan( m_moves[i] );
            } );
    }
    m_ways.Reset( m_moves.size() );
    for ( const Move& move : m_moves )
    {
        const PxController& controller = *move.character->m_controller;
        if ( m_ways.Has( controller.getPlanBounds() ) )
        {
            const PxSceneReadLock lock( *m_scene );
            Plan( move );
        }
        const PxVec3 before = controller.getPosition();
        const PxBounds3 bounds = controller.getActor()->getWorldBounds();
        CarryOut( move );
        if ( controller.getPosition() != before )
            m_ways.Set( bounds.swept( controller.getPosition() - before ) );
    }
}

void CharacterControllerSystem::Plan( const Move& move ) const
{
    move.character->m_controller->plan( move.way, { move.character->m_filterData, &m_filter } );
}

void CharacterControllerSystem::FollowEntity( Entity ent, CharacterControllerComponent& character )
{
    Math::Transform place = GetPlace( GetWorld(), ent );
    if ( !character.m_stood ) // it is new, or was loaded
        character.m_stood = place.position;
    const bool wasMoved = place.position != character.m_position;
    if ( wasMoved )
    {
        if ( character.IsPutElsewhere( place.position ) )
            character.m_ledge = -1;
        character.m_feetDepth.reset();
    }
    const bool isNew = character.m_owner != ent || !IsSameScale( place.scale, character.m_scale );
    if ( isNew )
        CreateController( ent, character, place );
    if ( PxController* controller = character.GetController() )
    {
        const float depth = GetFeetDepth( character.m_desc, character.m_scale, *controller ),
                    rise = depth - character.m_feetDepth.value_or( depth );
        if ( rise != 0 && character.m_ledge >= 0 ) // whoever gets another size stands where he stood
            place = SetPlace( GetWorld(), ent, place.position + Math::Vector3{ 0, rise, 0 } );
        if ( isNew || wasMoved )
            controller->setPosition(
                ToPx( place.position ) + GetCenterOffset( character.m_desc, character.m_scale, *controller ),
                isNew ? character.m_ledge : -1 );
        character.m_feetDepth = depth;
    }
    character.m_position = place.position;
}

void CharacterControllerSystem::CreateController(
    Entity ent, CharacterControllerComponent& character, const Math::Transform& place )
{
    const CharacterControllerDesc& desc = character.m_desc;
    character.m_owner = ent;
    character.m_scale = place.scale;
    character.SetOwnerId( GetPhysicsOwnerId( ent ) );
    character.m_controller.reset( PxController::create(
        *m_scene, { .geometry = MakeGeometry( desc, place.scale ),
                      .position = ToPx( place.position ),
                      .slopeLimit = desc.slope_limit,
                      .stepOffset = desc.step_offset,
                      .contactOffset = desc.contact_offset,
                      .slidesDown = desc.non_walkable_mode != 0,
                      .climbsEasily = desc.climb_mode == 0 && desc.type == CharacterControllerDesc::CAPSULE,
                      .scaleCoeff = desc.scale_coeff,
                      .material = GetPhysicsMaterial( desc.physics_material ),
                      .queryFilterData = MakeQueryFilter( GetPhysicsGroupBit( desc.group_id ), ent ),
                      .contacts = MakeContactFilter( desc.group_id, ent ),
                      .userData = ToPxUserData( ent ),
                      .name = GetActorName( ent, cControllerPart ) } ) );
    if ( !character.m_controller )
        Assert( "A character has no controller: its sizes have to be finite and above 0, and its offsets not "
                "negative" );
}

void CharacterControllerSystem::CarryOut( const Move& move )
{
    const Entity ent = move.ent;
    CharacterControllerComponent& character = *move.character;
    PxController& controller = *character.m_controller;
    const PxVec3 before = controller.getPosition();
    const PxControllerCollisionFlags flags = controller.carryOut();
    character.m_isOnGround = flags & PxControllerCollisionFlag::eCOLLISION_DOWN;
    character.m_ledge = controller.getLedge();
    if ( character.m_isOnGround )
        character.m_fallSpeed = 0;
    else if ( flags & PxControllerCollisionFlag::eCOLLISION_UP )
        character.m_fallSpeed = character.velocity.y; // the jump ends at the ceiling

    if ( controller.getPosition() != before )
    {
        const PxVec3 position =
            controller.getPosition() - GetCenterOffset( character.m_desc, character.m_scale, controller );
        character.m_position = SetPlace( GetWorld(), ent, FromPx( position ) ).position;
    }
    character.m_stood = character.m_position;
    for ( const PxControllerShapeHit& hit : controller.getHits() )
        if ( character.onHit )
            character.onHit( { FromPx( hit ), ent, FromPx( hit.dir ) } );
}

} // namespace Vorl
