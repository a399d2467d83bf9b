#pragma once

#include <algorithm>
#include <bitset>
#include <cstddef>

#include <vorl/base/UtfString.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/reflection/TypeHash.h>

/// The registered names of types, joined and hashed while compiling.
///
/// A class is called by its own name without namespaces. Types that need another name specialise
/// TypeNameOf, as the containers do in ContainerTypes.h:
///
///     static_assert( GetTypeHash<SpawnPointComponent>() == ToTypeHash( "SpawnPointComponent" ) );
namespace Vorl
{

/// What a type describes itself to; a header that only declares `Describe` needs no more than this.
template<class T>
class TypeBuilder;

/// A text of N bytes that can be joined while compiling.
template<std::size_t N>
struct FixedText
{
    char text[N + 1]{};

    constexpr FixedText() = default;

    constexpr FixedText( const char ( &literal )[N + 1] ) { std::copy_n( literal, N + 1, text ); }

    constexpr explicit FixedText( UtfStringView view ) { std::copy_n( view.data(), N, text ); }

    constexpr operator UtfStringView() const { return { text, N }; }

    template<std::size_t M>
    constexpr FixedText<N + M> operator+( const FixedText<M>& other ) const
    {
        FixedText<N + M> joined;
        std::copy_n( text, N, joined.text );
        std::copy_n( other.text, M, joined.text + N );
        return joined;
    }
};

template<std::size_t Size>
FixedText( const char ( & )[Size] ) -> FixedText<Size - 1>;

namespace Detail
{

/// What a function's signature says of its template argument, without namespaces.
constexpr UtfStringView ArgumentName( UtfStringView signature, UtfStringView label )
{
    signature.remove_prefix( signature.find( label ) + label.size() );
    signature = signature.substr( 0, signature.find_first_of( ";]" ) );
    if ( const std::size_t scope = signature.rfind( "::" ); scope != UtfStringView::npos )
        signature.remove_prefix( scope + 2 );
    return signature;
}

template<class T>
constexpr UtfStringView ClassName()
{
    return ArgumentName( __PRETTY_FUNCTION__, "T = " ); // "... [with T = Vorl::Math::Vector3; ...]"
}

/// The name of an enumerator; empty for a number that has none.
template<auto value>
constexpr UtfStringView EnumeratorName()
{
    const UtfStringView name = ArgumentName( __PRETTY_FUNCTION__, "value = " );
    return name.find( ')' ) == UtfStringView::npos ? name : ""; // "(Vorl::Interpolation)31"
}

} // namespace Detail

template<class T>
struct TypeNameOf
{
    static constexpr UtfStringView cName = Detail::ClassName<T>();
    static_assert( cName.find_first_of( "<> " ) == UtfStringView::npos,
        "this type has no name in files: for a container include vorl/reflection/ContainerTypes.h, give "
        "another "
        "template a TypeNameOf, and leave out a member that is not stored, with type.RestIsRunTime()" );
    static constexpr FixedText<cName.size()> value{ cName };
};

/// Gives a type another name in files than its own. It stands in namespace Vorl, right behind the type.
#define VORL_TYPE_NAME( TYPE, NAME )                                                                         \
    template<>                                                                                               \
    struct TypeNameOf<TYPE>                                                                                  \
    {                                                                                                        \
        static constexpr FixedText value{ NAME };                                                            \
    }

VORL_TYPE_NAME( char, "char" );
VORL_TYPE_NAME( signed char, "int8" );
VORL_TYPE_NAME( unsigned char, "uchar" );
VORL_TYPE_NAME( short, "short" );
VORL_TYPE_NAME( unsigned short, "ushort" );
VORL_TYPE_NAME( int, "int" );
VORL_TYPE_NAME( unsigned int, "uint" );
VORL_TYPE_NAME( long, "int64" );
VORL_TYPE_NAME( unsigned long, "uint64" );
VORL_TYPE_NAME( long long, "int64" );
VORL_TYPE_NAME( unsigned long long, "uint64" );
VORL_TYPE_NAME( float, "float" );
VORL_TYPE_NAME( double, "double" );
VORL_TYPE_NAME( bool, "bool" );
VORL_TYPE_NAME( char16_t, "wchar" );
VORL_TYPE_NAME( UtfString, "String" );
VORL_TYPE_NAME( UtfString::Storage, "NarrowString" );
VORL_TYPE_NAME( WideString, "WideString" );
VORL_TYPE_NAME( std::bitset<8>, "Bitset8" );

/// Parts of composite names: what is held by a shared pointer ends in 2, by an owning pointer in 4.
template<class T>
struct TypeNameOf<SharedPtr<T>>
{
    static constexpr auto value = TypeNameOf<std::remove_const_t<T>>::value + FixedText{ "2" };
};

template<class T>
struct TypeNameOf<UniquePtr<T>>
{
    static constexpr auto value = TypeNameOf<std::remove_const_t<T>>::value + FixedText{ "4" };
};

/// The registered name of a type.
template<class T>
constexpr const char* GetTypeName()
{
    return TypeNameOf<T>::value.text;
}

/// The hash of the registered name.
template<class T>
constexpr TypeHash GetTypeHash()
{
    return std::integral_constant<TypeHash, ToTypeHash( TypeNameOf<T>::value )>::value;
}

} // namespace Vorl
