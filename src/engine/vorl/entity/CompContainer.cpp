#include <vorl/entity/CompContainer.h>

#include <vorl/base/ReplaceAll.h>
#include <vorl/base/SmallVector.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

void* CompContainer::AddComponent( TypeHash typeHash )
{
    if ( m_components.contains( typeHash ) )
        return nullptr;
    const Type* const type = GetTypeRegistry().FindType( typeHash );
    VORL_ASSERT( type );
    if ( !type || !type->GetOperations().constructible )
        return nullptr;
    return m_components.emplace( typeHash, CreateObject( *type ) ).first->second.Get().value;
}

void* CompContainer::FindComponent( TypeHash typeHash )
{
    const auto it = m_components.find( typeHash );
    return it != m_components.end() ? it->second.Get().value : nullptr;
}

const void* CompContainer::FindComponent( TypeHash typeHash ) const
{
    return const_cast<CompContainer*>( this )->FindComponent( typeHash );
}

/// A text names each value by its type, in the order of the names. Other forms hold their number, and the hash
/// of its type before each.
bool CompContainer::Serialize( SerializationArchive& archive, CompContainer& container )
{
    const auto read = [&]( const Type* type, const char* name )
    {
        void* const value = type ? container.AddComponent( type->GetHash() ) : nullptr;
        if ( value )
            archive.SerializeNamedValue( *type, name, value );
        else
            archive.SkipValue();
    };
    const auto write = [&]( const TypeInstance& component )
    { archive.SerializeNamedValue( *component.type, component.type->GetName(), component.value ); };

    if ( archive.IsText() && archive.IsLoading() )
    {
        while ( const char* name = archive.NextChildName() )
            read( ResolveComponentType( name ), name );
    }
    else if ( archive.IsText() )
    {
        SmallVector<TypeInstance, 20> components;
        for ( const auto& [hash, component] : container.m_components )
            components.push_back( component.Get() );
        std::ranges::sort( components, {},
            []( const TypeInstance& component ) { return UtfStringView( component.type->GetName() ); } );
        for ( const TypeInstance& component : components )
            write( component );
    }
    else
    {
        int count = int( container.m_components.size() );
        archive.Serialize( "component_count", count );
        if ( !archive.IsLoading() )
            for ( const auto& [hash, component] : container.m_components )
            {
                TypeHash typeHash = hash;
                archive.Serialize( "type_hash", typeHash );
                write( component.Get() );
            }
        else
            for ( ; count > 0; --count )
            {
                TypeHash typeHash = TypeHash::None;
                archive.Serialize( "type_hash", typeHash );
                const Type* const type = GetTypeRegistry().FindType( typeHash );
                if ( !type )
                    archive.Fail( "a component of an unknown type" );
                read( type, type->GetName() );
            }
    }
    return true;
}

void CompContainer::Describe( TypeBuilder<CompContainer>& type )
{
    type.Serializer<&CompContainer::Serialize>();
}

const Type* ResolveComponentType( UtfStringView name )
{
    const TypeRegistry& registry = GetTypeRegistry();
    const Type* type = registry.FindTypeByName( name );
    for ( const char* description : { "Desc", "ComponentDesc" } )
        if ( !type )
            type = registry.FindTypeByName( ReplaceAll( name, description, "Component" ) );
    return type;
}

} // namespace Vorl
