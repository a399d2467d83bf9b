#include <vorl/entity/EcsBase.h>
#include <vorl/entity/SnapshotSizeReport.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/SerializationArchive.h>

// A saved store: the component types, the entities, the number of sections, and a section for each type that
// is stored: the type, the number of its components, and each with its entity before it.

namespace Vorl
{

namespace
{

bool IsStored( const ComponentManagerBase& manager )
{
    return !( manager.GetComponentType().GetFlags() & TF_NO_LAYOUT_CHECK );
}

/// A value that a saved store cannot do without.
void SerializeNeeded( SerializationArchive& archive, const Type& type, const char* name, void* value )
{
    if ( !archive.SerializeNamedValue( type, name, value ) )
        archive.Fail( UtfString( "no `" ) + name + "`" );
}

template<class T>
void SerializeNeeded( SerializationArchive& archive, T& value, const char* name = GetTypeName<T>() )
{
    SerializeNeeded( archive, *GetTypeRegistry().GetType<T>(), name, &value );
}

int ReadCount( SerializationArchive& archive, std::size_t limit, const char* what )
{
    int count = 0;
    SerializeNeeded( archive, count );
    if ( count < 0 || std::size_t( count ) > limit )
        archive.Fail( UtfString( "more " ) + what );
    return count;
}

} // namespace

bool EcsBase::Save( SerializationArchive& archive )
{
    return archive.TrySerialize( [&] { SaveEntities( archive ); } );
}

bool EcsBase::Load( SerializationArchive& archive )
{
    return archive.TrySerialize( [&] { LoadEntities( archive ); } );
}

void EcsBase::SaveEntities( SerializationArchive& archive )
{
    const SavedForm form = GetSavedForm();
    Vector<TypeHash> types;
    int sectionCount = 0;
    VisitComponentManagers(
        [&]( int, const ComponentManagerBase& manager )
        {
            types.push_back( manager.m_typeHash );
            sectionCount += IsStored( manager );
        } );
    Vector<Entity> entities;
    CollectLiveEntities( entities );
    SerializeNeeded( archive, types, form.componentTypes );
    SerializeNeeded( archive, entities );
    SerializeNeeded( archive, sectionCount );

    SnapshotSizeReport sizes( form.reportSizes ? archive.GetStream() : nullptr );
    VisitComponentManagers(
        [&]( int id, ComponentManagerBase& manager )
        {
            if ( !IsStored( manager ) )
                return;
            const auto lacksComponent = [&]( Entity ent ) { return !GetEntitySignature( ent ).Test( id ); };
            int count = int( entities.size() - std::ranges::count_if( entities, lacksComponent ) );
            SerializeNeeded( archive, manager.m_typeHash, form.componentType );
            SerializeNeeded( archive, count );
            for ( Entity& ent : entities )
                if ( void* const component = GetComponent( ent, id, COMPONENT_WRITE ) )
                {
                    SerializeNeeded( archive, ent );
                    SerializeNeeded( archive, manager.GetComponentType(),
                        manager.GetComponentType().GetName(), component );
                }
            sizes.AddSection( manager.GetComponentType() );
        } );
    sizes.Log();
}

void EcsBase::LoadEntities( SerializationArchive& archive )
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
    const int sectionCount = ReadCount( archive, types.size(), "sections than component types" );
    m_entityManager.PrepareToCreate( entities );
    Vector<Entity> added;
    Vector<std::pair<Entity, ComponentMask>> present;
    for ( const Entity ent : entities )
    {
        if ( IsAlive( ent ) )
            present.push_back( { ent, GetEntitySignature( ent ) } );
        else
            added.push_back( ent );
        CreateEntityWithId( ent );
    }
    try
    {
        for ( int i = 0; i < sectionCount; ++i )
            LoadComponents( archive, int( entities.size() ) );
    }
    catch ( ... )
    {
        for ( const Entity ent : added )
            RemoveEntity( ent );
        for ( const auto& [ent, signature] : present )
            RemoveComponents( ent, ~signature );
        throw;
    }
}

void EcsBase::LoadComponents( SerializationArchive& archive, int entityCount )
{
    TypeHash typeHash = TypeHash::None;
    SerializeNeeded( archive, typeHash, GetSavedForm().componentType );
    const ComponentManagerBase* const manager = FindComponentManager( typeHash );
    VORL_ASSERT( manager );
    for ( int count = ReadCount( archive, entityCount, "components than entities" ); count > 0; --count )
    {
        Entity ent;
        SerializeNeeded( archive, ent );
        void* const dst = manager ? CreateComponentNotified( ent, manager->m_componentId ) : nullptr;
        if ( manager )
            VORL_ASSERT( dst );
        if ( dst )
            SerializeNeeded(
                archive, manager->GetComponentType(), manager->GetComponentType().GetName(), dst );
        else
            archive.SkipValue();
    }
}

} // namespace Vorl
