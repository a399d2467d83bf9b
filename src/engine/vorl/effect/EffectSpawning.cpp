#include <vorl/base/EraseIf.h>
#include <vorl/blueprint/BlueprintComponent.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/effect/EffectComponents.h>
#include <vorl/effect/EffectSystem.h>
#include <vorl/effect/Upright.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/world/ParentComponent.h>
#include <vorl/world/TransformComponent.h>

// How EffectSystem turns requests into entities, and ends them.

namespace Vorl
{

namespace
{

/// The effects that a removal is meant for; an empty value stands for all.
struct EffectFilter
{
    StringHash group;
    StringHash blueprint;
    StringHash attachment;

    bool Matches( StringHash itsGroup, StringHash itsBlueprint, StringHash itsAttachment ) const
    {
        const auto fits = []( StringHash wanted, StringHash value )
        { return wanted.IsEmpty() || wanted == value; };
        return fits( group, itsGroup ) && fits( blueprint, itsBlueprint ) &&
               fits( attachment, itsAttachment );
    }

    Vector<Entity> FindLiving( const World& world, Entity owner ) const
    {
        Vector<Entity> found;
        if ( const EffectComponent* const list = world.GetComponent<EffectComponent>( owner ) )
            for ( const EffectInstance& effect : list->effects )
                if ( Matches( effect.group, effect.blueprint, effect.attachment ) )
                    found.push_back( effect.entity );
        return found;
    }
};

const Effect& Draw( std::span<const Effect> choice, Random& random )
{
    return choice[random.GetInt( 0, int( choice.size() ) - 1 )];
}

/// All empty names are the same.
StringHash ToHash( IdString name )
{
    return name.IsEmpty() ? StringHash() : name.GetStringHash();
}

const char* GetBoneName( StringHash attachment )
{
    return attachment.IsEmpty() ? "" : IdString::GetString( attachment.GetHash() );
}

float GetDifference( const Math::Transform& left, const Math::Transform& right )
{
    return ( left.position - right.position ).Length() + ( left.scale - right.scale ).Length() + 1 -
           std::abs( Dot( left.orientation, right.orientation ) );
}

} // namespace

void EffectSystem::StartEntity( Entity ent )
{
    World& world = GetWorld();
    if ( world.IsAlive( ent ) && world.AddComponent( ent, EffectComponent{ .hasMetDescription = true } ) )
        ScheduleStart( ent );
}

void EffectSystem::HandleGroupRequest( const EffectGroupRequest& request )
{
    if ( request.type == RequestType::RemoveGroup )
        return RemoveEffects( request.entity, request.group, request.blueprint, request.attachment );
    if ( GetWorld().GetComponent<const EffectDesc>( request.entity ) )
        StartEntity( request.entity ); // it may have come since the update
    ScheduleGroup( request );
}

void EffectSystem::ScheduleStart( Entity owner )
{
    VisitGroup( owner, {},
        [&]( std::span<const Effect> choice ) { Schedule( owner, {}, Draw( choice, m_random ) ); } );
}

void EffectSystem::ScheduleGroup( const EffectGroupRequest& request )
{
    VisitGroup( request.entity, request.group,
        [&]( std::span<const Effect> choice )
        {
            const Effect& effect = Draw( choice, m_random );
            SpawnOrAttachEffectRequest& waiting = Schedule( request.entity, request.group, effect );
            waiting.type = request.type;
            if ( request.attachment != cInWorld )
                return;
            waiting.attachment = cInWorld;
            waiting.transform = Math::Transform::Combine( request.transform, waiting.transform );
            if ( effect.always_up )
                waiting.transform.orientation = GetUpright( waiting.transform );
        } );
}

void EffectSystem::VisitGroup( Entity owner, StringHash group, const EffectFinder::Visitor& visitor )
{
    const auto [description, origin] =
        GetWorld().GetStore().GetComponents<const EffectDesc, const BlueprintComponent>( owner );
    const EntityBlueprint* const blueprint = origin ? origin->blueprint.Get() : nullptr;
    if ( description )
        m_finder.VisitGroup( *description, blueprint ? blueprint->GetNameId() : IdString(), group, visitor );
}

EffectSystem::SpawnOrAttachEffectRequest& EffectSystem::Schedule(
    Entity owner, StringHash group, const Effect& effect )
{
    m_spawnRequests.push_back( { .type = effect.spawn ? RequestType::Spawn : RequestType::Attach,
        .delay = effect.delay + ( effect.random_delay > 0 ? m_random.GetFloat( 0, effect.random_delay ) : 0 ),
        .transform = effect.GetTransform(),
        .blueprint = effect.blueprint,
        .attachment = ToHash( effect.bone ),
        .group = group,
        .parent = owner,
        .isAlwaysUp = effect.always_up } );
    return m_spawnRequests.back();
}

void EffectSystem::SpawnEffect( const SpawnOrAttachEffectRequest& request )
{
    World& world = GetWorld();
    const bool isInWorld = request.attachment == cInWorld;
    if ( !isInWorld && !world.IsAlive( request.parent ) )
        return;
    const SharedPtr<EntityBlueprint> blueprint = m_finder.FindEffectBlueprint( request.blueprint );
    if ( !blueprint )
        return;

    if ( !isInWorld )
        CheckPlace( request );
    const bool isAlwaysUp = IsAlwaysUp( request );
    const bool isAttached = request.type == RequestType::Attach && !isInWorld;
    const Entity ent = isAttached ? SpawnChild( world, blueprint, request.parent,
                                        GetBoneName( request.attachment ), request.transform )
                                  : SpawnFromBlueprint( world, blueprint, GetPlace( request, isAlwaysUp ) );
    if ( !world.IsAlive( ent ) )
        return;
    if ( isAttached && isAlwaysUp )
        TurnUpright( world, ent );
    world.GetOrCreateComponent<EffectReferenceComponent>( ent )->owner = request.parent;
    if ( world.IsAlive( request.parent ) )
        world.GetOrCreateComponent<EffectComponent>( request.parent )
            ->effects.push_back( { ent, request.blueprint.GetStringHash(),
                isInWorld ? StringHash() : request.attachment, request.group, isAlwaysUp } );
}

void EffectSystem::CheckPlace( const SpawnOrAttachEffectRequest& request )
{
    const World& world = GetWorld();
    Entity ent = request.parent;
    if ( world.GetComponent<TransformComponent>( ent ) || !world.GetComponent<ParentComponent>( ent ) ||
         !m_lostEffects.insert( request.blueprint.GetHash() ).second )
        return;
    const BlueprintComponent* origin = nullptr;
    for ( ; !origin && ent.IsValid(); ent = world.GetParentEntity( ent ) )
        origin = world.GetComponent<BlueprintComponent>( ent );
    const EntityBlueprint* const blueprint = origin ? origin->blueprint.Get() : nullptr;
    LogWithLocation( Message( "In blueprint `", blueprint ? blueprint->GetName().View() : "",
        "` a child without a TransformComponent has the effect `", request.blueprint.GetString(),
        "`: it is placed from the world's origin" ) );
}

// A loaded request has no word for it, so its effect is looked up again. Stored descriptions have rounded
// angles: the one whose place is most alike counts.
bool EffectSystem::IsAlwaysUp( const SpawnOrAttachEffectRequest& request )
{
    if ( request.isAlwaysUp )
        return *request.isAlwaysUp;
    bool isAlwaysUp = false;
    float least = std::numeric_limits<float>::infinity();
    VisitGroup( request.parent, request.group,
        [&]( std::span<const Effect> choice )
        {
            for ( const Effect& effect : choice )
                if ( effect.blueprint == request.blueprint &&
                     ( request.attachment == cInWorld || ToHash( effect.bone ) == request.attachment ) )
                    if ( const float difference = GetDifference( effect.GetTransform(), request.transform );
                         difference < least )
                    {
                        least = difference;
                        isAlwaysUp = effect.always_up;
                    }
        } );
    return isAlwaysUp;
}

Math::Transform EffectSystem::GetPlace( const SpawnOrAttachEffectRequest& request, bool isAlwaysUp ) const
{
    if ( request.attachment == cInWorld )
        return request.transform;
    World& world = GetWorld();
    world.UpdateWorldTransform( request.parent );
    const Optional<Math::Transform> base =
        FindParentTransform( world.GetStore(), { request.parent, GetBoneName( request.attachment ) } );
    Math::Transform place = base ? Math::Transform::Combine( *base, request.transform ) : request.transform;
    if ( isAlwaysUp )
        place.orientation = GetUpright( place );
    return place;
}

void EffectSystem::SettleRequests( Entity owner )
{
    const auto removeLater = [this]( const Vector<Entity>& effects )
    {
        for ( const Entity effect : effects )
            GetCommandBuffer().DestroyEntity( effect );
    };
    if ( !GetWorld().GetComponent<const EffectComponent>( owner ) )
        ScheduleStart( owner );

    const auto isItsRemoval = [&]( const RemoveOrDetachEffectRequest& request )
    { return request.parent == owner && request.type != RequestType::Detach; };
    for ( const RemoveOrDetachEffectRequest& request : m_removeRequests )
        if ( isItsRemoval( request ) )
        {
            removeLater( EndEffects( request ) );
            if ( request.type == RequestType::Restart )
                ScheduleStart( owner );
        }
    EraseIf( m_removeRequests, isItsRemoval );

    for ( const EffectGroupRequest& request : m_groupRequests )
        if ( request.entity == owner && request.type == RequestType::RemoveGroup )
            removeLater( EndEffects( owner, request.group, request.blueprint, request.attachment ) );
        else if ( request.entity == owner )
            ScheduleGroup( request );
    EraseIf( m_groupRequests, [&]( const EffectGroupRequest& request ) { return request.entity == owner; } );
}

void EffectSystem::SettlePlaces( Entity owner )
{
    auto& [places, count] = m_leftBehind;
    for ( ; count < m_spawnRequests.size(); ++count )
        if ( m_spawnRequests[count].type == RequestType::Spawn )
            places[m_spawnRequests[count].parent].push_back( count );
    const auto found = places.find( owner );
    if ( found == places.end() )
        return;
    for ( const std::size_t place : found->second )
    {
        SpawnOrAttachEffectRequest& request = m_spawnRequests[place];
        request.transform = GetPlace( request, IsAlwaysUp( request ) );
        request.attachment = cInWorld;
    }
}

void EffectSystem::RemoveEffects( Entity owner, StringHash group, IdString blueprint, StringHash attachment )
{
    for ( const Entity effect : EndEffects( owner, group, blueprint, attachment ) )
        GetWorld().RemoveEntity( effect );
}

Vector<Entity> EffectSystem::EndEffects(
    Entity owner, StringHash group, IdString blueprint, StringHash attachment )
{
    const EffectFilter filter{ group, blueprint.GetStringHash(), attachment };
    DropWaiting(
        [&]( const SpawnOrAttachEffectRequest& waiting )
        {
            return waiting.parent == owner &&
                   filter.Matches( waiting.group, waiting.blueprint.GetStringHash(), waiting.attachment );
        } );
    return filter.FindLiving( GetWorld(), owner );
}

Vector<Entity> EffectSystem::EndEffects( const RemoveOrDetachEffectRequest& request )
{
    if ( request.type != RequestType::Restart )
        return EndEffects( request.parent, {}, request.blueprint, request.attachment );
    // The later parts of an explosion come all the same, as they do when their owner has gone.
    DropWaiting(
        [&]( const SpawnOrAttachEffectRequest& waiting )
        {
            const bool isAskedFor = waiting.type == RequestType::Spawn && !waiting.group.IsEmpty();
            return waiting.parent == request.parent && !isAskedFor;
        } );
    Vector<Entity> ended = EffectFilter().FindLiving( GetWorld(), request.parent );
    EraseIf( ended, [&]( Entity effect ) { return GetWorld().GetParentEntity( effect ) != request.parent; } );
    return ended;
}

void EffectSystem::DetachEffects( const RemoveOrDetachEffectRequest& request )
{
    World& world = GetWorld();
    const EffectFilter filter{ {}, request.blueprint.GetStringHash(), request.attachment };
    for ( const Entity effect : filter.FindLiving( world, request.parent ) )
    {
        world.UpdateWorldTransform( effect );
        world.Detach( effect );
        if ( TransformComponent* const transform = world.GetComponent<TransformComponent>( effect ) )
            transform->local = transform->world;
    }
}

} // namespace Vorl
