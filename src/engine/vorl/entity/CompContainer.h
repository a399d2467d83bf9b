#pragma once

#include <vorl/base/Map.h>
#include <vorl/reflection/TypeInstanceHolder.h>

namespace Vorl
{

class SerializationArchive;

/// Values of component types, at most one of each: what a template says of an entity. A copy has copies of
/// the values.
class CompContainer
{
public:
    /// Adds the default value of a type. Null when there is one already, and with a report for an unknown type.
    void* AddComponent( TypeHash typeHash );

    /// The value of a type, or null.
    void* FindComponent( TypeHash typeHash );
    const void* FindComponent( TypeHash typeHash ) const;

    template<class Component>
    Component* AddComponent()
    {
        return static_cast<Component*>( AddComponent( GetTypeHash<Component>() ) );
    }

    template<class Component>
    const Component* FindComponent() const
    {
        return static_cast<const Component*>( FindComponent( GetTypeHash<Component>() ) );
    }

    /// The values by their types.
    const FlatMap<TypeHash, TypeInstanceHolder>& GetComponents() const { return m_components; }

    static void Describe( TypeBuilder<CompContainer>& type );

private:
    static bool Serialize( SerializationArchive& archive, CompContainer& container );

    FlatMap<TypeHash, TypeInstanceHolder> m_components;
};

/// The component type that a name in a file means: its own, or that of its description, which has "Desc" or
/// "ComponentDesc" where the type has "Component". Null when there is none.
const Type* ResolveComponentType( UtfStringView name );

} // namespace Vorl
