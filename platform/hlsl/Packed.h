#pragma once

#include <cstring>
#include <tuple>
#include <type_traits>

#include <platform/hlsl/Shader.h>

/// Values as bytes, and back: numbers, texts, lists, maps, and the structures whose fields are listed here.
///
///     const std::string bytes = Pack( shader );
///     const auto same = Unpacked<Shader>( bytes );
namespace Hlsl
{

template<class T, class... Others>
concept AnyOf = ( std::is_same_v<std::remove_const_t<T>, Others> || ... );

auto GetFields( AnyOf<Variable> auto& v )
{
    return std::tie(
        v.name, v.kind, v.type, v.rows, v.columns, v.elements, v.offset, v.size, v.used, v.members );
}

auto GetFields( AnyOf<Binding> auto& b )
{
    return std::tie( b.name, b.type, b.dimension, b.slot, b.count, b.space, b.compares, b.constants );
}

auto GetFields( AnyOf<Parameter> auto& p )
{
    return std::tie( p.semantic, p.index, p.systemValue, p.type, p.components );
}

auto GetFields( AnyOf<Function> auto& f )
{
    return std::tie( f.name, f.bindings );
}

auto GetFields( AnyOf<Shader> auto& s )
{
    return std::tie( s.sourceName, s.target, s.functions, s.inputs, s.outputs, s.spirv );
}

/// Without the function that opens files.
auto GetFields( AnyOf<Source> auto& s )
{
    return std::tie( s.text, s.name, s.entryPoint, s.target, s.rowMajor, s.defines, s.includesBeside );
}

auto GetFields( AnyOf<Spirv> auto& s )
{
    return std::tie( s.words, s.set, s.firstBindings, s.outputs, s.inputs );
}

auto GetFields( auto& pair ) requires requires
{
    pair.second;
}

{
    return std::tie( pair.first, pair.second );
}

template<class T>
concept Plain = std::is_arithmetic_v<T> || std::is_enum_v<T>;

template<class T>
void Pack( const T& value, std::string& bytes )
{
    if constexpr ( Plain<T> )
        bytes.append( reinterpret_cast<const char*>( &value ), sizeof( value ) );
    else if constexpr ( requires { value.size(); } )
    {
        Pack( value.size(), bytes );
        for ( const auto& item : value )
            Pack( item, bytes );
    }
    else
        std::apply( [&]( const auto&... fields ) { ( Pack( fields, bytes ), ... ); }, GetFields( value ) );
}

template<class T>
std::string Pack( const T& value )
{
    std::string bytes;
    Pack( value, bytes );
    return bytes;
}

/// Takes from the front what Pack has written.
template<class T>
void TakePacked( std::string_view& bytes, T& value )
{
    if constexpr ( Plain<T> )
    {
        std::memcpy( &value, bytes.data(), sizeof( value ) );
        bytes.remove_prefix( sizeof( value ) );
    }
    else if constexpr ( requires { value.size(); } )
    {
        std::size_t size = 0;
        TakePacked( bytes, size );
        if constexpr ( requires { typename T::mapped_type; } )
            for ( ; size > 0; --size )
            {
                typename T::key_type key;
                TakePacked( bytes, key );
                TakePacked( bytes, value[key] );
            }
        else
        {
            if constexpr ( requires { value.resize( size ); } )
                value.resize( size );
            for ( auto& item : value )
                TakePacked( bytes, item );
        }
    }
    else
        std::apply( [&]( auto&... fields ) { ( TakePacked( bytes, fields ), ... ); }, GetFields( value ) );
}

template<class T>
T Unpacked( std::string_view bytes )
{
    T value;
    TakePacked( bytes, value );
    return value;
}

} // namespace Hlsl
