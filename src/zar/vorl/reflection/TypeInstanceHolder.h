#pragma once

#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/reflection/TypeInstance.h>

namespace Vorl
{

/// Owns a value of any reflected type. Copying the holder copies the value.
class TypeInstanceHolder
{
public:
    TypeInstanceHolder() = default;

    /// Takes over a value, for example one from CreateObject.
    explicit TypeInstanceHolder( ReflectedPtr value )
        : m_value( std::move( value ) )
    {
    }

    /// Copies a value. An unregistered type is reported and gives an empty holder.
    TypeInstanceHolder( TypeHash type, const void* source );

    /// An empty source is reported and gives an empty copy.
    TypeInstanceHolder( const TypeInstanceHolder& other );
    TypeInstanceHolder( TypeInstanceHolder&& other ) = default;

    TypeInstanceHolder& operator=( TypeInstanceHolder other )
    {
        m_value.swap( other.m_value );
        return *this;
    }

    /// The value and its type; both null when there is none.
    TypeInstance Get() const;

    /// The hash of the value's type; TypeHash::None when there is no value.
    TypeHash GetHash() const;

    /// Whether both hold equal values of one type, or none.
    friend bool operator==( const TypeInstanceHolder& left, const TypeInstanceHolder& right );

private:
    ReflectedPtr m_value;
};

} // namespace Vorl
