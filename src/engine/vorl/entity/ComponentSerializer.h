#pragma once

#include <functional>

#include <vorl/base/Map.h>
#include <vorl/base/Vector.h>
#include <vorl/entity/Entity.h>

namespace Vorl
{

class ComponentManagerBase;
class EntityTemplate;
class World;

/// How a component goes from an entity into a template and back. One that templates store itself is copied
/// and needs no functions.
struct FuncPack
{
    int m_componentId = -1;              ///< -1 stands for no component
    TypeHash m_typeHash = TypeHash( 0 ); ///< what templates store: the component itself or its description
    std::function<void( Entity, const World*, EntityTemplate* )> m_packFunc;
    std::function<void( Entity, World*, const EntityTemplate* )> m_unpackFunc;
    bool m_isDirect = true; ///< whether templates store the component itself
};

/// The packs of a world's component types. They are filed when the types are registered.
class ComponentSerializer
{
public:
    /// Files a pack for a component type; what it lacks is reported.
    void Register( TypeHash componentType, const FuncPack& pack );

    /// Lets templates store a component type as it is.
    void RegisterDirect( const ComponentManagerBase& manager );

    /// Applies what a template says of a component to an entity. False, with a report, without a pack.
    bool Unpack( int componentId, Entity ent, World* world, const EntityTemplate* source ) const;

    /// The pack of a component, or null: that of its description, if it has one.
    const FuncPack* FindPack( int componentId ) const;

    /// The pack of what a template holds, a component or a description; or null.
    const FuncPack* FindPack( TypeHash typeHash ) const;

    /// Notes that a template holds a type without a pack. True for the first time, which is worth a report.
    bool NoteMissingPack( TypeHash typeHash ) { return m_missingPacks.insert( typeHash ).second; }

private:
    Vector<FuncPack> m_componentConvertionInfoVec; // by component id
    FlatMap<TypeHash, FuncPack> m_typeHashToFuncPackMap;
    FlatSet<TypeHash> m_missingPacks;
};

} // namespace Vorl
