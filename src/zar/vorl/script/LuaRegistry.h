#pragma once

#include <typeinfo>

#include <vorl/base/UnorderedMap.h>
#include <vorl/base/Vector.h>
#include <vorl/reflection/TypeHash.h>

struct lua_State;

namespace Vorl
{

struct TypeInstance;

/// The classes that scripts know. They are filed while static objects are constructed (see LuaBinding.h);
/// whoever makes a Lua state binds them into it once:
///
///     GetLuaRegistry().BindClasses( state );
///     PushToLua( state, { GetTypeRegistry().GetType<WeaponDesc>(), &weapon } );
///     lua_setglobal( state, "weapon" ); // weapon:GetField( "damage" ):SetValue( "12" )
class LuaRegistry
{
public:
    /// Defines a class in the global scope of a state.
    using Pusher = void ( * )( lua_State* state );
    /// Pushes a value that refers to an object without owning it; nil for null.
    using Getter = void ( * )( lua_State* state, void* object );

    /// `info` tells what the class derives from.
    void AddPusher( TypeHash type, Pusher pusher, const std::type_info& info = typeid( void ) );

    /// Replaces the type's earlier getter.
    void AddGetter( TypeHash type, Getter getter ) { m_getters.insert_or_assign( type, getter ); }

    /// Prepares a new state for bound classes and defines all of them, each type's once, and bases before
    /// what derives from them.
    void BindClasses( lua_State* state ) const;

    /// The getter of a type, or null when scripts have no class for it.
    Getter FindGetter( TypeHash type ) const;

private:
    struct Class
    {
        TypeHash type;
        Pusher pusher;
        int depth; ///< the length of its longest line of bases
    };

    Vector<Class> m_pushers; ///< by depth
    UnorderedMap<TypeHash, Getter> m_getters;
};

LuaRegistry& GetLuaRegistry();

/// Pushes any reflected object: as its own class where scripts have one, else as a TypeInstance, whose fields
/// they read and set by name. The object has to outlive what the script keeps of it.
void PushToLua( lua_State* state, TypeInstance object );

} // namespace Vorl
