#pragma once

#include <luabind/luabind.hpp>

#include <vorl/base/UtfString.h>
#include <vorl/base/Variant.h>
#include <vorl/base/Vector.h>
#include <vorl/reflection/TypeName.h>
#include <vorl/report/Message.h>
#include <vorl/script/LuaRegistry.h>

/// How a class gets into scripts. This is heavy to compile: include it in source files only, one for each
/// class or few.
///
///     template<>
///     void BindToLua<Database>( lua_State* state )
///     {
///         luabind::module( state )[luabind::class_<Database>( "Database" )
///                                      .def( "RemoveKey", &Database::RemoveKey )
///                                      .def( "__tostring", &ToLuaText<Database> )];
///     }
///
///     static const bool s_filed = RegisterLuaConverters<Database>();
///
/// Texts are Lua strings, an Optional is its value or nil, and a returned Vector is a table.
namespace Vorl
{

/// Defines the type's class in the global scope of a state; one specialisation for each type.
template<class T>
void BindToLua( lua_State* state );

template<class T>
void LuaPusher( lua_State* state )
{
    BindToLua<T>( state );
}

template<class T>
void LuaGetter( lua_State* state, void* object )
{
    luabind::object( state, static_cast<T*>( object ) ).push( state );
}

/// Files the type's class for all Lua states to come.
template<class T>
bool RegisterLuaConverters()
{
    GetLuaRegistry().AddPusher( GetTypeHash<T>(), &LuaPusher<T>, typeid( T ) );
    GetLuaRegistry().AddGetter( GetTypeHash<T>(), &LuaGetter<T> );
    return true;
}

/// What `tostring` gives for an object: its class and address.
template<class T>
UtfString ToLuaText( const T& object )
{
    return Message( GetTypeName<T>(), ":", static_cast<const void*>( &object ) ).View();
}

} // namespace Vorl

namespace luabind
{

template<>
struct default_converter<Vorl::UtfStringView> : native_converter_base<Vorl::UtfStringView>
{
    static int compute_score( lua_State* state, int index )
    {
        return lua_type( state, index ) == LUA_TSTRING ? 0 : -1;
    }

    static Vorl::UtfStringView from( lua_State* state, int index )
    {
        std::size_t size = 0;
        const char* text = lua_tolstring( state, index, &size );
        return { text, size };
    }

    static void to( lua_State* state, Vorl::UtfStringView text )
    {
        lua_pushlstring( state, text.data(), text.size() );
    }
};

template<>
struct default_converter<Vorl::UtfString> : native_converter_base<Vorl::UtfString>
{
    using View = default_converter<Vorl::UtfStringView>;

    static int compute_score( lua_State* state, int index ) { return View::compute_score( state, index ); }

    static Vorl::UtfString from( lua_State* state, int index ) { return View::from( state, index ); }

    static void to( lua_State* state, const Vorl::UtfString& text ) { View::to( state, text ); }
};

template<>
struct default_converter<const Vorl::UtfString&> : default_converter<Vorl::UtfString>
{
};

template<class T>
struct default_converter<Vorl::Optional<T>>
{
    using is_native = boost::mpl::true_;

    void apply( lua_State* state, const Vorl::Optional<T>& value )
    {
        if ( value )
            default_converter<T>().apply( state, *value );
        else
            lua_pushnil( state );
    }
};

template<class T>
struct default_converter<Vorl::Vector<T>>
{
    using is_native = boost::mpl::true_;

    void apply( lua_State* state, const Vorl::Vector<T>& elements )
    {
        lua_createtable( state, int( elements.size() ), 0 );
        for ( std::size_t i = 0; i < elements.size(); ++i )
        {
            default_converter<T>().apply( state, elements[i] );
            lua_rawseti( state, -2, int( i + 1 ) );
        }
    }
};

} // namespace luabind
