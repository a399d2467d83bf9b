#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/base/Variant.h>
#include <vorl/base/Vector.h>
#include <vorl/math/Vector3.h>

namespace Vorl
{

/// What a database entry holds. The order of the types is the number of their kind.
using ValueVariant = Variant<int, float, UtfString, Math::Vector3>;

/// Named values of a few types, as entities and scripts keep them:
///
///     database.Set( "quest.stage", 3 );
///     const int stage = database.GetOrDefault<int>( "quest.stage", 0 );
///
/// A key has one value; setting it anew may change its type. Entries stay in the order in which they came.
class Database
{
public:
    void Set( UtfStringView key, ValueVariant value );

    /// The value of the key, or null when it has none of that type.
    template<class T>
    const T* Find( UtfStringView key ) const
    {
        const std::size_t index = FindIndex( key );
        return index == m_keys.size() ? nullptr : std::get_if<T>( &m_values[index] );
    }

    /// For those who keep only the hash of a key: its value of whatever type, or null. Of two keys that share a
    /// hash, the older one is found.
    const ValueVariant* FindValueByHash( StringHash key ) const;

    template<class T>
    const T* FindByHash( StringHash key ) const
    {
        return std::get_if<T>( FindValueByHash( key ) );
    }

    template<class T>
    bool Has( UtfStringView key ) const
    {
        return Find<T>( key ) != nullptr;
    }

    /// That the key has no value of that type is reported and gives an empty one.
    template<class T>
    T Get( UtfStringView key ) const
    {
        const T* value = Find<T>( key );
        if ( !value )
            ReportMissing( key );
        return value ? *value : T{};
    }

    template<class T>
    T GetOrDefault( UtfStringView key, T defaultValue ) const
    {
        const T* value = Find<T>( key );
        return value ? *value : defaultValue;
    }

    /// The keys that have a value of that type.
    template<class T>
    Vector<UtfString> GetKeys() const
    {
        Vector<UtfString> keys;
        for ( std::size_t i = 0; i < m_keys.size(); ++i )
            if ( std::holds_alternative<T>( m_values[i] ) )
                keys.push_back( m_keys[i] );
        return keys;
    }

    /// False when there is no such key.
    bool RemoveKey( UtfStringView key );

    /// The same entries in the same order.
    bool operator==( const Database& ) const = default;

private:
    /// The place of the key's entry, or the number of entries.
    std::size_t FindIndex( UtfStringView key ) const;
    static void ReportMissing( UtfStringView key );

    // Entry i is element i of each.
    Vector<ValueVariant> m_values;
    Vector<std::uint32_t> m_hashes;
    Vector<UtfString> m_keys;
};

} // namespace Vorl
