#include <vorl/blueprint/Spawning.h>

#include <vorl/blueprint/BlueprintComponent.h>
#include <vorl/blueprint/IsNews.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/report/Message.h>
#include <vorl/report/ReadingScope.h>
#include <vorl/report/Report.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/world/AttachmentDesc.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>
#include <vorl/world/WorldStatistics.h>

namespace Vorl
{

namespace
{

/// So many entities can hang under each other; files could ask for any number.
constexpr int cMaxDepth = 1000;
/// So many are made of one template; a few files that use each other twice could ask for billions.
constexpr int cMaxCount = 100'000;

/// How templates are turned into entities, apart from the template itself.
struct SpawnOptions
{
    ComponentMask mask;
    ComponentMask childMask = mask;
    bool withChildren = true;
    SharedPtr<EntityBlueprint> blueprint = nullptr; ///< that the template belongs to, if it does
    const Math::Transform* transform = nullptr;     ///< of a new entity, in place of the template's
    IdString origin = {};                           ///< the blueprint that an entity above was made from
    int depth = 0;                                  ///< how many of the entities above come from templates
    int* count = nullptr;                           ///< of those that have been made below the first of these
};

void AssertOnce( const char* text )
{
    if ( IsNews( text ) )
        Assert( text );
}

template<class... Parts>
void TellOnce( IdString blueprint, const Parts&... parts )
{
    if ( const Message text( "In blueprint `", blueprint.GetString(), "` ", parts... );
         IsNews( text.View() ) )
        LogWithLocation( text );
}

/// One entity being made from a template.
class Instantiation
{
public:
    Instantiation( World& world, Entity ent, const EntityTemplate& source, const SpawnOptions& options )
        : m_world( world )
        , m_store( world.GetStore() )
        , m_packs( world.GetComponentSerializer() )
        , m_ent( ent )
        , m_source( source )
        , m_options( options )
    {
    }

    void Run()
    {
        m_world.GetAccessChecker().CheckWriteAccess( ~ComponentMask() );
        VORL_ASSERT( m_world.IsAlive( m_ent ) );
        if ( !m_world.IsAlive( m_ent ) )
            return;
        FindComponents();
        AddComponents();
        UnpackAndAnnounce();
        if ( m_options.withChildren )
            AddChildren();
        if ( m_world.IsAlive( m_ent ) ) // callbacks may have removed it
            m_world.NotifyEntitySpawned( m_ent );
    }

private:
    enum class Form
    {
        None,
        Component,
        Description
    };

    void FindComponents()
    {
        Vector<TypeHash> types;
        types.reserve( 16 );
        m_source.GetComponentTypes( types, true );
        for ( const TypeHash type : types )
            if ( const FuncPack* const pack = m_packs.FindPack( type ); !pack )
                ReportNoComponent( type );
            else if ( m_options.mask.Test( pack->m_componentId ) )
                ( pack->m_isDirect ? m_copied : m_described ).Set( pack->m_componentId );
        for ( const TypeHash removed : m_source.m_removedComponents )
            CheckRemoval( removed, types );
        ForEachSetBit( m_copied & m_described,
            [this]( int id ) { m_described.Set( id, FindNearestForm( m_source, id ) != Form::Component ); } );
    }

    void ReportNoComponent( TypeHash type )
    {
        if ( type != GetTypeHash<AttachmentDesc>() && m_packs.NoteMissingPack( type ) )
            Assert( Message( "ERROR: a template holds `", GetTypeRegistry().FindType( type )->GetName(),
                "`, which is left out: name it, or the manager of what it describes, in FileComponents" ) );
    }

    /// The blueprint that the template belongs to or stands in.
    IdString GetOrigin() const
    {
        return m_options.blueprint ? m_options.blueprint->GetNameId() : m_options.origin;
    }

    /// To remove a component leaves a description of it, and the other way round. What no base has is a slip.
    void CheckRemoval( TypeHash removed, const Vector<TypeHash>& left ) const
    {
        if ( !GetTypeRegistry().FindType( removed ) )
            return TellOnce( GetOrigin(), "`removed_components` names the type ", std::uint32_t( removed ),
                ", which does not exist" );
        const auto getComponentId = [this]( TypeHash type )
        {
            const FuncPack* const pack = m_packs.FindPack( type );
            return pack ? pack->m_componentId : -1;
        };
        const auto getName = []( TypeHash type ) { return GetTypeRegistry().FindType( type )->GetName(); };
        const int id = getComponentId( removed );
        for ( const TypeHash type : left )
            if ( id != -1 && getComponentId( type ) == id && !m_source.m_components.FindComponent( type ) )
                return TellOnce( GetOrigin(), "`removed_components` names `", getName( removed ),
                    "`, but the base has it as `", getName( type ), "`: name that" );
        if ( std::ranges::none_of( m_source.m_baseBlueprints, [&]( const SharedPtr<EntityBlueprint>& base )
                 { return base->m_template.FindComponent( removed, true ); } ) )
            TellOnce( GetOrigin(), "`removed_components` names `", getName( removed ),
                "`, which the base does not have" );
    }

    /// How a component is held by the first that holds it of a template and its bases.
    Form FindNearestForm( const EntityTemplate& source, int id ) const
    {
        Form form = Form::None;
        for ( const auto& [type, value] : source.m_components.GetComponents() )
            if ( const FuncPack* const pack = m_packs.FindPack( type ); pack && pack->m_componentId == id )
                form = std::max( form, pack->m_isDirect ? Form::Component : Form::Description );
        for ( const SharedPtr<EntityBlueprint>& base : source.m_baseBlueprints )
            if ( form == Form::None )
                form = FindNearestForm( base->m_template, id );
        return form;
    }

    /// Adds all components at once, so that the entity changes its place in the store only once.
    void AddComponents()
    {
        const int transformId = m_store.GetComponentId<TransformComponent>();
        m_announced = m_copied;
        m_announced.Set( transformId, m_options.transform || m_copied.Test( transformId ) );
        if ( m_options.blueprint )
            m_announced.Set( m_store.GetComponentId<BlueprintComponent>() );
        const ComponentMask present = m_store.GetEntitySignature( m_ent );
        ForEachSetBit( m_described & ~present,
            [this]( int id )
            {
                if ( m_store.GetComponentManager( id )->GetComponentType().GetOperations().constructible )
                    m_announced.Set( id );
            } );
        m_store.SetSignature( m_ent, present | m_announced );

        ForEachSetBit( m_copied,
            [this]( int id )
            {
                const Type& type = m_store.GetComponentManager( id )->GetComponentType();
                if ( void* const component = m_store.GetComponent( m_ent, id, COMPONENT_WRITE ) )
                    CopyInto( component, type, m_source.FindComponent( type.GetHash(), true ) );
            } );
        const auto [transform, origin] =
            m_store.GetComponents<TransformComponent, BlueprintComponent>( m_ent );
        if ( origin && m_options.blueprint )
            origin->blueprint.resource = m_options.blueprint;
        if ( transform && m_options.transform )
            transform->local = *m_options.transform;
        if ( m_announced.Test( transformId ) )
            m_world.UpdateWorldTransform( m_ent );
    }

    /// Fills the described components, and announces when all are whole; both in the order of their managers.
    void UnpackAndAnnounce()
    {
        const ComponentMask concerned = m_announced | m_described;
        SmallVector<int, 32> ids;
        m_store.VisitComponentManagers(
            [&]( int id, const ComponentManagerBase& )
            {
                if ( concerned.Test( id ) )
                    ids.push_back( id );
            } );
        for ( const int id : ids )
            if ( m_described.Test( id ) && m_world.IsAlive( m_ent ) )
                m_packs.Unpack( id, m_ent, &m_world, &m_source );
        for ( const int id : ids )
            if ( m_announced.Test( id ) )
                if ( void* const component = m_store.GetComponent( m_ent, id, COMPONENT_READ ) )
                    m_store.GetComponentManager( id )->NotifyComponentCreated( m_store, m_ent, component );
    }

    bool HasPlace( Entity ent ) const { return m_world.GetComponent<const TransformComponent>( ent ); }

    void AddChildren()
    {
        SpawnOptions options{ .mask = m_options.childMask };
        options.depth = m_options.depth + 1;
        int count = 0;
        options.count = m_options.count ? m_options.count : &count;
        options.origin = GetOrigin();
        for ( const SharedPtr<EntityTemplate>& source : m_source.GetChildren( true ) )
        {
            if ( options.depth == cMaxDepth )
                return Assert( "ERROR: a template has too many entities under each other!" );
            if ( *options.count == cMaxCount )
                return;
            if ( ++*options.count == cMaxCount )
                return Assert( "ERROR: a template has too many entities!" );
            const Entity child = m_world.IsAlive( m_ent ) ? m_world.CreateEntity() : Entity();
            if ( !child.IsValid() )
                return;
            const AttachmentDesc* const place = source->FindComponent<AttachmentDesc>();
            m_world.AttachToParent( child, m_ent, place ? IdString( place->attachment ) : IdString() );
            Optional<ReadingScope> scope; // reports name the way: "level: enemy: ..."
            if ( const ReadingScope* const outer = ReadingScope::GetInnermost();
                 outer && !source->m_baseBlueprints.empty() )
                scope.emplace( outer->GetText(), ": ", source->m_baseBlueprints.front()->GetName().View() );
            Instantiation( m_world, child, *source, options ).Run();
            if ( m_options.depth > 0 && HasPlace( child ) && !HasPlace( m_ent ) )
                TellOnce( options.origin,
                    "a child without a TransformComponent has children with one: they are "
                    "placed from the world's origin" );
        }
    }

    World& m_world;
    Ecs& m_store;
    ComponentSerializer& m_packs;
    const Entity m_ent;
    const EntityTemplate& m_source;
    const SpawnOptions& m_options;
    ComponentMask m_copied;    ///< the components that the template has
    ComponentMask m_described; ///< those that it has a description of
    ComponentMask m_announced; ///< all that get a value here, but for described ones that were there
};

Entity Instantiate( World& world, Entity ent, const EntityTemplate& source, const SpawnOptions& options )
{
    Instantiation( world, ent, source, options ).Run();
    return ent;
}

/// Null stands for a blueprint that cannot be had, which has been reported.
Entity Instantiate( World& world, Entity ent, SharedPtr<EntityBlueprint> blueprint, SpawnOptions options )
{
    if ( !blueprint )
        blueprint = GetBlueprint( "error" );
    // It may have been replaced, or be unread as in a loaded world. One that was made in memory counts as it is.
    else if ( blueprint->IsManaged() && blueprint->GetState() != ResourceState::Loaded )
        if ( SharedPtr<EntityBlueprint> latest = GetBlueprint( blueprint->GetNameId() ) )
            blueprint = std::move( latest );
    static const EntityTemplate s_nothing;
    const EntityTemplate& source = blueprint ? blueprint->m_template : s_nothing;
    const ReadingScope scope( blueprint ? blueprint->GetName().View() : "a missing blueprint" );
    options.blueprint = std::move( blueprint );
    return Instantiate( world, ent, source, options );
}

Entity CreateEntity( World& world )
{
    const Entity ent = world.CreateEntity();
    if ( ent.IsValid() )
        return ent;
    const UtfString statistics = DumpWorldStatistics( world ); // which may have something to report
    if ( IsLoggingEnabled() )
    {
        Vector<Entity> entities;
        world.CollectLiveEntities( entities );
        LogWithLocation( Message( "SpawnEntity: entity is not alive : ", ent.GetId() ) );
        LogWithLocation( Message( "SpawnEntity: entity count with non-empty signature ", entities.size() ) );
        LogWithLocation( Message( "SpawnEntity: all entity counter : ", world.GetEntityCount() ) );
        LogWithLocation( statistics.c_str() );
    }
    return ent;
}

Entity CreateChild( World& world, Entity parent, IdString attachment )
{
    if ( !parent.IsValid() )
        Assert( "parent.IsValid()" );
    const Entity ent = CreateEntity( world );
    world.AttachToParent( ent, parent, attachment );
    return ent;
}

/// The place in the world that an offset from an entity leads to.
Math::Transform GetPlaceAt( World& world, Entity target, const Math::Transform& offset )
{
    if ( !target.IsValid() )
        Abort( "target.IsValid()" );
    world.GetOrCreateComponent<TransformComponent>( target );
    return Math::Transform::Combine( world.GetWorldTransform( target ), offset );
}

} // namespace

Entity SpawnEntity( World& world, const Math::Transform& transform )
{
    const Entity ent = CreateEntity( world );
    world.AddComponent( ent, TransformComponent{ transform, transform } );
    return ent;
}

Entity SpawnAt( World& world, Entity target, const Math::Transform& offset )
{
    return SpawnEntity( world, GetPlaceAt( world, target, offset ) );
}

Entity SpawnFromTemplate(
    World& world, const EntityTemplate& source, const Math::Transform& transform, const ComponentMask& mask )
{
    return Instantiate( world, CreateEntity( world ), source, { .mask = mask, .transform = &transform } );
}

Entity SpawnFromBlueprint( World& world, const SharedPtr<EntityBlueprint>& blueprint,
    const Math::Transform& transform, const ComponentMask& mask )
{
    if ( !blueprint )
        AssertOnce( "Missing blueprint " );
    return Instantiate( world, CreateEntity( world ), blueprint, { .mask = mask, .transform = &transform } );
}

Entity SpawnFromBlueprint( World& world, IdString blueprint, const Math::Transform& transform )
{
    return Instantiate( world, CreateEntity( world ), GetBlueprint( blueprint ),
        { .mask = cAllComponents, .transform = &transform } );
}

Entity SpawnAtFromBlueprint(
    World& world, const SharedPtr<EntityBlueprint>& blueprint, Entity target, const Math::Transform& offset )
{
    return SpawnFromBlueprint( world, blueprint, GetPlaceAt( world, target, offset ) );
}

Entity SpawnAtFromBlueprint( World& world, IdString blueprint, Entity target, const Math::Transform& offset )
{
    return SpawnFromBlueprint( world, blueprint, GetPlaceAt( world, target, offset ) );
}

Entity SpawnChildFromTemplate( World& world, const EntityTemplate& source, Entity parent, IdString attachment,
    const Math::Transform& transform, const ComponentMask& mask )
{
    return Instantiate(
        world, CreateChild( world, parent, attachment ), source, { .mask = mask, .transform = &transform } );
}

Entity SpawnChild( World& world, const SharedPtr<EntityBlueprint>& blueprint, Entity parent,
    IdString attachment, const Math::Transform& transform, const ComponentMask& mask )
{
    if ( !blueprint )
        AssertOnce( "!blueprint.IsNull()" );
    return Instantiate( world, CreateChild( world, parent, attachment ), blueprint,
        { .mask = mask, .transform = &transform } );
}

void InstantiateTemplate( World& world, Entity ent, const EntityTemplate& source, const ComponentMask& mask,
    bool withChildren, const ComponentMask* childMask )
{
    Instantiate( world, ent, source,
        { .mask = mask, .childMask = childMask ? *childMask : mask, .withChildren = withChildren } );
}

void InstantiateBlueprint( World& world, Entity ent, const SharedPtr<EntityBlueprint>& blueprint,
    const ComponentMask& mask, bool withChildren )
{
    if ( !blueprint )
        AssertOnce( "Missing blueprint " );
    Instantiate( world, ent, blueprint, { .mask = mask, .withChildren = withChildren } );
}

void PackEntity( World& world, Entity ent, EntityTemplate& target )
{
    Ecs& store = world.GetStore();
    ForEachSetBit( store.GetEntitySignature( ent ) & ~world.GetSignature<BlueprintComponent>(),
        [&]( int id )
        {
            const FuncPack* const pack = world.GetComponentSerializer().FindPack( id );
            const Type& type = store.GetComponentManager( id )->GetComponentType();
            if ( pack && !pack->m_isDirect )
                return pack->m_packFunc( ent, &world, &target );
            if ( !pack || type.GetFlags() & TF_NO_LAYOUT_CHECK )
                return;
            target.AddComponent( type.GetHash() );
            CopyInto( target.m_components.FindComponent( type.GetHash() ), type,
                world.GetComponent( ent, id, COMPONENT_READ ) );
        } );
}

} // namespace Vorl
