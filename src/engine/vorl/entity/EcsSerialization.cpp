#include <span>

#include <vorl/entity/DefaultEcsGroup.h>
#include <vorl/entity/SnapshotSizeReport.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/SerializeNeeded.h>
#include <vorl/serialization/StoredForm.h>

// A saved store: the component types, the entities that have components, the number of sections, a section for each
// type that is stored, and the entity manager. A section holds the type, the number of its components, and each with
// its entity before it. In a binary archive, how the sections are stored is checked.

namespace Vorl
{

namespace
{

int ReadCount( SerializationArchive& archive, std::size_t limit, const char* what )
{
    int count = 0;
    SerializeNeeded( archive, count );
    if ( count < 0 || std::size_t( count ) > limit )
        archive.Fail( UtfString( "more " ) + what );
    return count;
}

/// By index first.
constexpr auto IsBefore = []( Entity a, Entity b )
{ return std::pair( a.GetIndex(), a ) < std::pair( b.GetIndex(), b ); };

/// The handles of a saved store. A text may leave them out: then those in its list of entities are all.
EntityManager ReadHandles( SerializationArchive& archive, Vector<Entity> listed )
{
    EntityManager handles;
    std::ranges::sort( listed, IsBefore );
    if ( archive.IsText() && !archive.HasValue( GetTypeName<EntityManager>() ) )
        for ( const Entity ent : listed )
            handles.CreateEntityWithId( ent );
    else
        SerializeNeeded( archive, handles );
    if ( !handles.IsConsistent() || !std::ranges::includes( handles.GetLiveHandles(), listed, IsBefore ) )
        archive.Fail( "the entities do not fit the handles" );
    return handles;
}

/// Components that have been read and wait for their entities, so that the store sees only whole ones.
class ReadComponents
{
public:
    struct Item
    {
        Entity ent;
        const ComponentManagerBase* manager;
        void* value; ///< null when the entity has not taken it
    };

    explicit ReadComponents( EcsBase& store )
        : m_store( store )
    {
    }

    ~ReadComponents()
    {
        for ( const UniquePtr<DefaultEcsGroup>& section : m_sections )
            section->DestroyAll();
    }

    void ReadSection( SerializationArchive& archive, const char* typeName, std::size_t entityCount )
    {
        TypeHash typeHash = TypeHash::None;
        SerializeNeeded( archive, typeHash, typeName );
        const ComponentManagerBase* const manager = m_store.FindComponentManager( typeHash );
        VORL_ASSERT( manager );
        int count = ReadCount( archive, entityCount, "components than entities" );
        DefaultEcsGroup* const section = manager && count > 0 ? AddSection( *manager ) : nullptr;
        for ( bool isFirst = true; count > 0; --count )
        {
            Entity ent;
            SerializeNeeded( archive, ent );
            if ( !section )
            {
                if ( const char* const name =
                         std::exchange( isFirst, false ) ? archive.NextChildName() : nullptr )
                    LogLostType( name );
                archive.SkipValue();
                continue;
            }
            void* const value = section->Get( section->Add( ent ), manager->m_componentId );
            manager->m_constructor( value );
            SerializeNext( archive, manager->GetComponentType(), value );
            m_items.push_back( { ent, manager, value } );
        }
    }

    /// In the order of the archive.
    Vector<Item>& GetItems() { return m_items; }

    /// Calls the function with ( Entity, std::span<Item*> ) for every entity that has some.
    template<class Function>
    void VisitByEntity( Function&& function )
    {
        Vector<Item*> items;
        for ( Item& item : m_items )
            items.push_back( &item );
        std::ranges::stable_sort( items, IsBefore, &Item::ent );
        for ( std::size_t first = 0, end = 0; first < items.size(); first = end )
        {
            while ( end < items.size() && items[end]->ent == items[first]->ent )
                ++end;
            function( items[first]->ent, std::span( &items[first], end - first ) );
        }
    }

private:
    /// Null, with a report, for a type whose components cannot be loaded.
    DefaultEcsGroup* AddSection( const ComponentManagerBase& manager )
    {
        const bool isLoadable = manager.GetComponentType().GetOperations().constructible;
        VORL_ASSERT( isLoadable );
        auto section = MakeUnique<DefaultEcsGroup>(
            m_store, StorageGroupId{ ComponentMask().Set( manager.m_componentId ), {} } );
        if ( !isLoadable || section->GetEntitiesPerPage() == 0 )
            return nullptr;
        return m_sections.emplace_back( std::move( section ) ).get();
    }

    EcsBase& m_store;
    Vector<UniquePtr<DefaultEcsGroup>> m_sections;
    Vector<Item> m_items;
};

} // namespace

bool EcsBase::Save( SerializationArchive& archive )
{
    return archive.TrySerialize( [&] { SaveEntities( archive ); } );
}

bool EcsBase::Load( SerializationArchive& archive, const std::function<void()>& beforeAnnouncing )
{
    bool isWhole = false;
    return archive.TrySerialize( [&] { isWhole = LoadEntities( archive, beforeAnnouncing ); } ) && isWhole;
}

bool EcsBase::LoadAsValue( SerializationArchive& archive )
{
    bool isThere = false;
    return Load( archive, [&] { isThere = true; } ) || ( isThere && archive.AcceptsParts() );
}

void EcsBase::SaveEntities( SerializationArchive& archive )
{
    const SavedForm form = GetSavedForm();
    Vector<Entity> entities;
    CollectLiveEntities( entities );
    ComponentMask used;
    for ( const Entity ent : entities )
        used |= GetEntitySignature( ent );
    Vector<TypeHash> types;
    Vector<const Type*> storedTypes;
    int sectionCount = 0;
    VisitComponentManagers(
        [&]( int id, const ComponentManagerBase& manager )
        {
            types.push_back( manager.m_typeHash );
            sectionCount += manager.IsStored();
            if ( manager.IsStored() && used.Test( id ) )
                storedTypes.push_back( &manager.GetComponentType() );
        } );
    SerializeNeeded( archive, types, form.componentTypes );
    SerializeNeeded( archive, entities );
    const auto saveSection = [&]( int id, ComponentManagerBase& manager )
    {
        const auto lacksComponent = [&]( Entity ent ) { return !GetEntitySignature( ent ).Test( id ); };
        int count = int( entities.size() - std::ranges::count_if( entities, lacksComponent ) );
        SerializeNeeded( archive, manager.m_typeHash, form.componentType );
        SerializeNeeded( archive, count );
        for ( Entity& ent : entities )
            if ( void* const component = GetComponent( ent, id, COMPONENT_WRITE ) )
            {
                SerializeNeeded( archive, ent );
                SerializeNeeded(
                    archive, manager.GetComponentType(), manager.GetComponentType().GetName(), component );
            }
    };
    const auto saveSections = [&]
    {
        SerializeNeeded( archive, sectionCount );
        SnapshotSizeReport sizes( form.reportSizes ? archive.GetStream() : nullptr );
        VisitComponentManagers(
            [&]( int id, ComponentManagerBase& manager )
            {
                if ( !manager.IsStored() )
                    return;
                saveSection( id, manager );
                sizes.AddSection( manager.GetComponentType() );
            } );
        sizes.Log();
    };
    archive.SerializeChecked( saveSections, storedTypes );
    SerializeNeeded( archive, m_entityManager );
}

bool EcsBase::LoadEntities( SerializationArchive& archive, const std::function<void()>& beforeAnnouncing )
{
    Vector<TypeHash> types;
    SerializeNeeded( archive, types, GetSavedForm().componentTypes );
    if ( types.size() > ComponentMask::cSize )
        archive.Fail( "more component types than a store can have" );
    for ( const TypeHash type : types )
        if ( !FindComponentManager( type ) )
            RegisterComponent( type );

    Vector<Entity> entities;
    SerializeNeeded( archive, entities );
    ReadComponents components( *this );
    const auto readSections = [&]
    {
        for ( int i = ReadCount( archive, types.size(), "sections than component types" ); i > 0; --i )
            components.ReadSection( archive, GetSavedForm().componentType, entities.size() );
    };
    const SalvageScope salvage( archive ); // components are kept as far as they can be read
    archive.SerializeChecked( readSections );
    const EntityManager handles = ReadHandles( archive, std::move( entities ) );
    if ( GetSavedForm().isValue )
    {
        Vector<Entity> former;
        CollectAllEntities( former );
        for ( const Entity ent : former )
            RemoveEntity( ent );
    }
    TakeHandles( handles );

    // Each entity gets its components at once, and so goes straight to its place.
    using Item = ReadComponents::Item;
    components.VisitByEntity(
        [&]( Entity ent, std::span<Item*> items )
        {
            ComponentMask missing;
            for ( const Item* const item : items )
                missing.Set( item->manager->m_componentId );
            missing &= ~GetEntitySignature( ent );
            if ( !IsAlive( ent ) || ( !missing.IsEmpty() && !AddComponents( ent, missing ) ) )
                missing = {};
            for ( Item* const item : items )
            {
                const int id = item->manager->m_componentId;
                void* const dst = missing.Test( id ) ? GetComponent( ent, id, COMPONENT_WRITE ) : nullptr;
                missing.Set( id, false );
                VORL_ASSERT( dst );
                if ( dst )
                    item->manager->m_moveConstructor( dst, item->value );
                else
                    item->value = nullptr;
            }
        } );

    if ( beforeAnnouncing )
        beforeAnnouncing();
    for ( const Item& item : components.GetItems() )
        if ( item.value && IsAlive( item.ent ) )
            AnnounceComponent( item.ent, item.manager->m_componentId );
    return salvage.IsWhole();
}

} // namespace Vorl
