#include <algorithm>
#include <cmath>

#include <vorl/base/ReplaceAll.h>
#include <vorl/base/StringFormat.h>
#include <vorl/blueprint/BlueprintComponent.h>
#include <vorl/blueprint/MissingBases.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/resource/ResourceHandle.h>
#include <vorl/world/FileComponents.h>
#include <vorl/world/TransformComponent.h>

// How blueprints and what belongs to them are stored.

namespace Vorl
{

namespace
{

/// Files may name a component by its description: MeshDesc or MeshComponentDesc stands for MeshComponent where
/// there is no type of that name.
const Type* ResolveComponentType( UtfStringView name )
{
    const TypeRegistry& types = GetTypeRegistry();
    const Type* type = types.FindTypeByName( name );
    if ( !type )
        type = types.FindTypeByName( ReplaceAll( name, "Desc", "Component" ) );
    if ( !type )
        type = types.FindTypeByName( ReplaceAll( name, "ComponentDesc", "Component" ) );
    return type;
}

void ReadComponent(
    SerializationArchive& archive, CompContainer& components, const Type& type, const char* name )
{
    void* const component = components.AddComponent( type.GetHash() );
    if ( !component )
        archive.Fail( StringFormat( "`%s` is no component, or is there already", name ) );
    archive.SerializeNamedValue( type, name, component );
}

/// By name, in any order. Names without a type are left out.
void ReadText( SerializationArchive& archive, CompContainer& components )
{
    while ( const char* name = archive.NextChildName() )
        if ( const Type* type = ResolveComponentType( name ) )
            ReadComponent( archive, components, *type, name );
}

void WriteText( SerializationArchive& archive, const CompContainer& components )
{
    SmallVector<TypeInstance, 20> sorted;
    for ( const auto& [typeHash, component] : components.GetComponents() )
        sorted.push_back( component.Get() );
    std::ranges::sort( sorted, {},
        []( const TypeInstance& component ) -> UtfStringView { return component.type->GetName(); } );
    for ( const auto& [type, value] : sorted )
        archive.SerializeNamedValue( *type, type->GetName(), value );
}

/// Each behind the hash of its type.
void ReadCompact( SerializationArchive& archive, CompContainer& components )
{
    int count = 0;
    archive.Serialize( "component_count", count );
    for ( ; count > 0; --count )
    {
        TypeHash typeHash = TypeHash::None;
        archive.Serialize( "type_hash", typeHash );
        const Type* const type = GetTypeRegistry().FindType( typeHash );
        if ( !type )
            archive.Fail( StringFormat( "no component has the type %u", std::uint32_t( typeHash ) ) );
        ReadComponent( archive, components, *type, type->GetName() );
    }
}

void WriteCompact( SerializationArchive& archive, const CompContainer& components )
{
    int count = int( components.GetComponents().size() );
    archive.Serialize( "component_count", count );
    for ( auto [typeHash, component] : components.GetComponents() )
    {
        archive.Serialize( "type_hash", typeHash );
        const auto [type, value] = component.Get();
        archive.SerializeNamedValue( *type, type->GetName(), value );
    }
}

/// People round, and what is no unit would stretch what it turns.
void NormalizeTurn( CompContainer& components )
{
    auto* const place =
        static_cast<TransformComponent*>( components.FindComponent( GetTypeHash<TransformComponent>() ) );
    if ( !place )
        return;
    Math::Quaternion& turn = place->local.orientation;
    const float length = turn.Length();
    constexpr float cExact = 1e-6f; // what has been read before stays as it is to the last digit
    if ( std::abs( length - 1 ) < cExact )
        return;
    if ( length > 0 && std::isfinite( length ) )
        turn = turn / length;
    else
    {
        LogWithLocation( "The `orientation` of a TransformComponent has no length, and does not count" );
        turn = {};
    }
}

bool SerializeComponents( SerializationArchive& archive, CompContainer& components )
{
    if ( !archive.IsLoading() )
        ( archive.IsText() ? WriteText : WriteCompact )( archive, components );
    else
    {
        CompContainer read;
        ( archive.IsText() ? ReadText : ReadCompact )( archive, read );
        NormalizeTurn( read );
        components = std::move( read );
    }
    return true;
}

/// Whoever walks them relies on there being one behind each pointer.
bool SerializeChildren(
    SerializationArchive& archive, Vector<SharedPtr<EntityTemplate>>& children, const char* name )
{
    archive.Serialize( name, children );
    const auto end = std::remove( children.begin(), children.end(), nullptr );
    if ( end != children.end() )
        Assert( "ERROR: `null` among the children of a template is left out" );
    children.erase( end, children.end() );
    return true;
}

/// A file may name a type that the game no longer has. That is told, and all else in it counts.
bool SerializeRemoved( SerializationArchive& archive, FlatSet<TypeHash>& removed, const char* name )
{
    const SalvageScope salvage( archive, archive.IsLoading() );
    archive.Serialize( name, removed );
    return true;
}

/// As the name of the first one. Reading finds the blueprint without loading it.
bool SerializeBases( SerializationArchive& archive, Vector<SharedPtr<EntityBlueprint>>& bases )
{
    UtfString name = bases.empty() ? UtfString() : bases.front()->GetName();
    if ( !archive.Serialize( "base_blueprint", name ) || !archive.IsLoading() )
        return true;
    bases.clear();
    if ( name.empty() )
        return true;
    const SharedPtr<Resource> base =
        ResourceManager::Instance()->FindResource( StringHash( name ), GetTypeHash<EntityBlueprint>() );
    if ( base )
    {
        bases.push_back( std::static_pointer_cast<EntityBlueprint>( base ) );
        return true;
    }
    Assert( Message( "Invalid blueprint used as base: '", name.View(), "', entity blueprint is missing?" ) );
    MissingBases::Note( name );
    return true;
}

/// The name and the parts of the template, side by side.
bool SerializeBlueprint( SerializationArchive& archive, EntityBlueprint& blueprint )
{
    const Type& templateType = *GetTypeRegistry().GetType<EntityTemplate>();
    UtfString name = blueprint.GetName();
    archive.Serialize( "name", name );
    if ( !archive.IsLoading() )
        archive.SerializeFields( templateType, &blueprint.m_template );
    else
    {
        EntityTemplate read;
        archive.SerializeFields( templateType, &read );
        blueprint.m_template = std::move( read );
        blueprint.SetName( name );
    }
    return true;
}

const bool s_filed = FileTypes<CompContainer, EntityTemplate, EntityBlueprint,
                         ResourceHolder<EntityBlueprint>, ResourceHandle<EntityBlueprint>>() &&
                     FileComponents<BlueprintComponent>();

} // namespace

void CompContainer::Describe( TypeBuilder<CompContainer>& type )
{
    type.Serializer<&SerializeComponents>();
}

void EntityTemplate::Describe( TypeBuilder<EntityTemplate>& type )
{
    type.Field( "components", &EntityTemplate::m_components );
    type.Field( "children", &EntityTemplate::m_children ).Serializer<&SerializeChildren>();
    type.Field( "removed_components", &EntityTemplate::m_removedComponents ).Serializer<&SerializeRemoved>();
    type.Field( "base_blueprints", &EntityTemplate::m_baseBlueprints ).Serializer<&SerializeBases>();
}

void EntityBlueprint::Describe( TypeBuilder<EntityBlueprint>& type )
{
    type.Serializer<&SerializeBlueprint>();
}

void BlueprintComponent::Describe( TypeBuilder<BlueprintComponent>& type )
{
    type.Field( "blueprint", &BlueprintComponent::blueprint );
}

} // namespace Vorl
