#include <vorl/blueprint/EntityTemplate.h>

#include <algorithm>

#include <vorl/blueprint/EntityBlueprint.h>
#include <vorl/reflection/TypeRegistry.h>
#include <vorl/report/Report.h>

namespace Vorl
{

void* CompContainer::AddComponent( TypeHash typeHash )
{
    if ( FindComponent( typeHash ) )
        return nullptr;
    const Type* type = GetTypeRegistry().FindType( typeHash );
    if ( type && !( type->GetOperations().constructible && type->GetOperations().copyable ) )
        type = nullptr;
    VORL_ASSERT( type );
    if ( !type )
        return nullptr;
    return m_components.emplace( typeHash, CreateObject( *type ) ).first->second.Get().value;
}

void* CompContainer::FindComponent( TypeHash typeHash ) const
{
    const auto it = m_components.find( typeHash );
    return it != m_components.end() ? it->second.Get().value : nullptr;
}

void* EntityTemplate::AddComponent( TypeHash typeHash )
{
    m_removedComponents.erase( typeHash );
    return m_components.AddComponent( typeHash );
}

const void* EntityTemplate::FindComponent( TypeHash typeHash, bool withBases ) const
{
    const void* component = m_components.FindComponent( typeHash );
    if ( component || !withBases || m_removedComponents.contains( typeHash ) )
        return component;
    for ( const SharedPtr<EntityBlueprint>& base : m_baseBlueprints )
        if ( ( component = base->m_template.FindComponent( typeHash, true ) ) )
            break;
    return component;
}

void EntityTemplate::GetComponentTypes( Vector<TypeHash>& types, bool withBases ) const
{
    const std::size_t first = types.size();
    for ( const auto& [typeHash, component] : m_components.GetComponents() )
        types.push_back( typeHash );
    if ( withBases )
        for ( const SharedPtr<EntityBlueprint>& base : m_baseBlueprints )
            base->m_template.GetComponentTypes( types, true );
    types.erase( std::remove_if( types.begin() + first, types.end(),
                     [this]( TypeHash typeHash ) { return m_removedComponents.contains( typeHash ); } ),
        types.end() );
    std::sort( types.begin(), types.end() );
    types.erase( std::unique( types.begin(), types.end() ), types.end() );
}

Vector<SharedPtr<EntityTemplate>> EntityTemplate::GetChildren( bool withBases ) const
{
    Vector<SharedPtr<EntityTemplate>> children = m_children;
    if ( withBases )
        for ( const SharedPtr<EntityBlueprint>& base : m_baseBlueprints )
        {
            const Vector<SharedPtr<EntityTemplate>> inherited = base->m_template.GetChildren( true );
            children.insert( children.end(), inherited.begin(), inherited.end() );
        }
    return children;
}

} // namespace Vorl
