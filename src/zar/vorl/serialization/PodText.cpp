#include <vorl/serialization/PodText.h>

#include <charconv>

#include <vorl/base/IdString.h>
#include <vorl/base/Lexical.h>
#include <vorl/base/WideText.h>
#include <vorl/reflection/TypeRegistry.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

template<class... Types>
struct TypeList
{
};

/// What has a text of its own, the frequent ones first.
using PodTypes =
    TypeList<float, int, unsigned, UtfString, bool, unsigned char, unsigned short, short, signed char, char,
        std::int64_t, std::uint64_t, double, IdString, char16_t, UtfString::Storage, WideString>;

template<class Pointer, class Visitor, class... Types>
bool VisitPodAs( TypeHash hash, Pointer value, Visitor& visitor, TypeList<Types...> )
{
    const auto visit = [&]<class T>( std::type_identity<T> )
    {
        using Value = std::conditional_t<std::is_const_v<std::remove_pointer_t<Pointer>>, const T, T>;
        visitor( *static_cast<Value*>( value ) );
        return true;
    };
    return ( ( hash == GetTypeHash<Types>() && visit( std::type_identity<Types>() ) ) || ... );
}

/// Calls the visitor with the value as what it is; false for a type that has no text.
template<class Pointer, class Visitor>
bool VisitPod( const Type& type, Pointer value, Visitor visitor )
{
    const Type& stored = type.IsEnum() ? *type.GetEnumInfo().m_underlyingType : type;
    return VisitPodAs( stored.GetHash(), value, visitor, PodTypes() );
}

template<class Number>
UtfStringView WriteNumber( PodBuffer& buffer, Number number )
{
    char* const end = buffer.digits + sizeof( buffer.digits );
    std::to_chars_result result{};
    if constexpr ( std::is_floating_point_v<Number> )
        result = std::to_chars(
            buffer.digits, end, number, std::chars_format::general, sizeof( Number ) == 4 ? 9 : 17 );
    else
        result = std::to_chars( buffer.digits, end, number );
    return { buffer.digits, std::size_t( result.ptr - buffer.digits ) };
}

} // namespace

bool PodToView( UtfStringView& view, PodBuffer& buffer, const Type& type, const void* value )
{
    const auto write = [&]<class T>( const T& pod )
    {
        if constexpr ( std::is_same_v<T, bool> )
            view = pod ? "1" : "0";
        else if constexpr ( std::is_same_v<T, char> )
            view = { &pod, std::size_t( pod != 0 ) };
        else if constexpr ( std::is_same_v<T, char16_t> )
            view = WriteNumber( buffer, unsigned( pod ) );
        else if constexpr ( std::is_arithmetic_v<T> )
            view = WriteNumber( buffer, pod );
        else if constexpr ( std::is_same_v<T, WideString> )
            view = buffer.text = WideToUtf8( pod );
        else if constexpr ( std::is_same_v<T, IdString> )
            view = pod.GetString();
        else
            view = pod;
    };
    if ( VisitPod( type, value, write ) )
        return true;
    Assert( Message( "ERROR: unknown pod type: `", type.GetName(), "`" ) );
    return false;
}

bool PodToText( UtfString& text, const Type& type, const void* value )
{
    PodBuffer buffer;
    UtfStringView view;
    const bool isKnown = PodToView( view, buffer, type, value );
    if ( isKnown )
        text = view;
    return isKnown;
}

const UtfString* EnumToName( const Type& type, const void* value )
{
    if ( type.GetEnumInfo().m_values.empty() )
        return nullptr;
    std::int64_t number = 0;
    VisitPod( type, value,
        [&]<class T>( const T& pod )
        {
            if constexpr ( std::is_integral_v<T> )
                number = std::int64_t( pod );
        } );
    return type.GetEnumInfo().FindName( number );
}

bool NameToEnum( void* value, const Type& type, UtfStringView name )
{
    if ( type.GetHash() == GetTypeHash<TypeHash>() )
        if ( const Type* const named = GetTypeRegistry().FindTypeByName( name ) )
        {
            *static_cast<TypeHash*>( value ) = named->GetHash();
            return true;
        }
    const std::int64_t* const number = type.GetEnumInfo().FindValue( name );
    return number && VisitPod( type, value,
                         [&]<class T>( T& pod )
                         {
                             if constexpr ( std::is_integral_v<T> )
                                 pod = T( *number );
                         } );
}

bool TextToPod( void* value, const Type& type, UtfStringView text )
{
    bool isRead = false;
    const auto read = [&]<class T>( T& pod )
    {
        isRead = true;
        if constexpr ( std::is_same_v<T, char> )
        {
            isRead = text.size() <= 1;
            if ( isRead )
                pod = text.empty() ? '\0' : text.front();
        }
        else if constexpr ( std::is_same_v<T, char16_t> )
        {
            std::uint16_t unit;
            isRead = ReadValue( text, unit );
            if ( isRead )
                pod = unit;
        }
        else if constexpr ( std::is_arithmetic_v<T> )
            isRead = ReadValue( text, pod );
        else if constexpr ( std::is_same_v<T, WideString> )
            pod = Utf8ToWide( text );
        else
            pod = text;
    };
    if ( !VisitPod( type, value, read ) )
        Assert( Message( "Unknown pod type: `", type.GetName(), "`" ) );
    return isRead;
}

} // namespace Vorl
