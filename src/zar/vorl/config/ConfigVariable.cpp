#include <vorl/config/ConfigVariable.h>

#include <array>
#include <cmath>
#include <limits>

#include <vorl/base/Lexical.h>
#include <vorl/base/SplitString.h>
#include <vorl/config/Config.h>
#include <vorl/math/Vector2.h>
#include <vorl/math/Vector3.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

/// The components of the vector types in the order of their text.
template<class V>
constexpr std::array<float V::*, 0> cComponents{};
template<>
constexpr std::array cComponents<Math::Vector2> = { &Math::Vector2::x, &Math::Vector2::y };
template<>
constexpr std::array cComponents<Math::Vector3> = { &Math::Vector3::x, &Math::Vector3::y, &Math::Vector3::z };

template<class V>
concept IsVector = !cComponents<V>.empty();

template<class T>
bool ReadSetting( UtfStringView text, T& value )
{
    return ReadValue( text, value );
}

/// Reads "1,2,3"; what follows the last component is ignored.
template<IsVector V>
bool ReadSetting( UtfStringView text, V& value )
{
    const auto pieces = SplitStringAnyOf( text, "," );
    if ( pieces.size() < cComponents<V>.size() )
        return false;
    for ( std::size_t i = 0; i < cComponents<V>.size(); ++i )
        if ( !ReadValue( pieces[i], value.*cComponents<V>[i] ) )
            return false;
    return true;
}

/// The components of a vector stand between separators: blanks where the text is shown, commas where
/// ReadSetting is to read it back.
template<class T>
UtfString WriteSetting( const T& value, char )
{
    return WriteValue( value );
}

template<IsVector V>
UtfString WriteSetting( const V& value, char separator )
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

template<class T>
bool Differ( const T& left, const T& right )
{
    return left != right;
}

template<IsVector V>
bool Differ( const V& left, const V& right )
{
    for ( const auto component : cComponents<V> )
        if ( std::abs( left.*component - right.*component ) > std::numeric_limits<float>::epsilon() )
            return true;
    return false;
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
        m_registry->Add( this );
}

template<class T>
ConfigVariable<T>::~ConfigVariable()
{
    VORL_ASSERT( m_registry );
    if ( m_registry )
        m_registry->Remove( this );
    VORL_ASSERT( m_callbacks.empty() );
}

template<class T>
void ConfigVariable<T>::SetValue( const T& value )
{
    if ( !Differ( value, Get() ) )
        return;
    m_value = value;
    GetConfig()->Set( GetName(), WriteSetting( value, ',' ) );
    NotifyCallbacks();
}

template<class T>
bool ConfigVariable<T>::SetFromString( UtfStringView text )
{
    T value{};
    if ( !ReadSetting( text, value ) )
        return false;
    if ( Differ( value, Get() ) )
    {
        m_value = value;
        NotifyCallbacks();
    }
    return true;
}

template<class T>
bool ConfigVariable<T>::HasValue( UtfStringView text ) const
{
    T value{};
    return ReadSetting( text, value ) && !Differ( value, Get() );
}

template<class T>
UtfString ConfigVariable<T>::ToString() const
{
    return WriteSetting( Get(), ' ' );
}

template<class T>
UtfString ConfigVariable<T>::DefaultToString() const
{
    return WriteSetting( m_default, ' ' );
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
