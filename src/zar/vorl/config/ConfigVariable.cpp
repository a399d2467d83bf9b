#include <vorl/config/ConfigVariable.h>

#include <array>
#include <charconv>
#include <cmath>
#include <limits>

#include <vorl/config/Config.h>
#include <vorl/math/Vector2.h>
#include <vorl/math/Vector3.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

/// Reads the number that the text begins with and ignores what follows it.
template<class Number>
bool ReadValue( UtfStringView text, Number& value )
{
    return std::from_chars( text.data(), text.data() + text.size(), value ).ec == std::errc();
}

bool ReadValue( UtfStringView text, bool& value )
{
    int number = 0;
    if ( !ReadValue( text, number ) || number < 0 || number > 1 )
        return false;
    value = number == 1;
    return true;
}

bool ReadValue( UtfStringView text, UtfString& value )
{
    value = text;
    return true;
}

template<class Number>

requires std::is_arithmetic_v<Number> UtfString WriteValue( Number value )
{
    char text[32];
    char* end;
    if constexpr ( std::is_same_v<Number, float> )
        end = std::to_chars( text, text + sizeof( text ), value, std::chars_format::general, 9 ).ptr;
    else
        end = std::to_chars( text, text + sizeof( text ), value ).ptr;
    return UtfStringView( text, end - text );
}

UtfString WriteValue( bool value )
{
    return value ? "1" : "0";
}

UtfString WriteValue( const UtfString& value )
{
    return value;
}

template<class T>
bool Differ( const T& left, const T& right )
{
    return left != right;
}

/// The components of the vector types in the order of their text.
template<class V>
constexpr std::array<float V::*, 0> cComponents{};
template<>
constexpr std::array cComponents<Math::Vector2> = { &Math::Vector2::x, &Math::Vector2::y };
template<>
constexpr std::array cComponents<Math::Vector3> = { &Math::Vector3::x, &Math::Vector3::y, &Math::Vector3::z };

template<class V>
concept IsVector = !cComponents<V>.empty();

/// Reads "1,2,3"; components beyond the last are ignored.
template<IsVector V>
bool ReadValue( UtfStringView text, V& value )
{
    bool more = true;
    for ( const auto component : cComponents<V> )
    {
        const std::size_t length = text.find( ',' );
        if ( !more || !ReadValue( text.substr( 0, length ), value.*component ) )
            return false;
        more = length != text.npos;
        text.remove_prefix( more ? length + 1 : text.size() );
    }
    return true;
}

template<IsVector V>
UtfString WriteValue( const V& value, char separator = ' ' )
{
    UtfString text;
    for ( const auto component : cComponents<V> )
    {
        if ( !text.empty() )
            text += separator;
        text += WriteValue( value.*component );
    }
    return text;
}

template<IsVector V>
bool Differ( const V& left, const V& right )
{
    for ( const auto component : cComponents<V> )
        if ( std::abs( left.*component - right.*component ) > std::numeric_limits<float>::epsilon() )
            return true;
    return false;
}

/// The text that SetFromString reads back.
template<class T>
UtfString WriteForConfig( const T& value )
{
    if constexpr ( IsVector<T> )
        return WriteValue( value, ',' );
    else
        return WriteValue( value );
}

} // namespace

template<class T>
ConfigVariable<T>::ConfigVariable(
    const char* name, std::uint64_t flags, T defaultValue, ConfigVarRegistry* registry )
    : ConfigVariableBase( name, flags )
    , m_value( defaultValue )
    , m_default( std::move( defaultValue ) )
    , m_registry( registry )
{
    VORL_ASSERT( m_registry );
    if ( m_registry )
        m_registry->Add( GetName(), this );
}

template<class T>
ConfigVariable<T>::~ConfigVariable()
{
    VORL_ASSERT( m_registry );
    if ( m_registry )
        m_registry->Remove( GetName(), this );
    VORL_ASSERT( m_callbacks.empty() );
}

template<class T>
void ConfigVariable<T>::SetValue( const T& value )
{
    if ( !Differ( value, Get() ) )
        return;
    m_value = value;
    GetConfig()->Set( GetName(), WriteForConfig( value ) );
    NotifyCallbacks();
}

template<class T>
bool ConfigVariable<T>::SetFromString( UtfStringView text )
{
    T value{};
    if ( !ReadValue( text, value ) )
        return false;
    if ( Differ( value, Get() ) )
    {
        m_value = value;
        NotifyCallbacks();
    }
    return true;
}

template<class T>
UtfString ConfigVariable<T>::ToString() const
{
    return WriteValue( Get() );
}

template<class T>
UtfString ConfigVariable<T>::DefaultToString() const
{
    return WriteValue( m_default );
}

template<class T>
void ConfigVariable<T>::UnregisterCallback( std::uint32_t id )
{
    if ( !m_callbacks.Remove( id ) && IsLoggingEnabled() )
        LogWithLocation( Message( "ERROR: Unabled to unregister callback (cvar '", GetName().View(), "')" ) );
}

template<class T>
void ConfigVariable<T>::NotifyCallbacks()
{
    m_callbacks.ForEach( [this]( const typename Callbacks::Callback& callback ) { callback( Get() ); } );
}

template class ConfigVariable<bool>;
template class ConfigVariable<int>;
template class ConfigVariable<unsigned>;
template class ConfigVariable<std::uint64_t>;
template class ConfigVariable<float>;
template class ConfigVariable<UtfString>;
template class ConfigVariable<Math::Vector2>;
template class ConfigVariable<Math::Vector3>;

} // namespace Vorl
