#pragma once

#include <cstdint>
#include <functional>
#include <type_traits>

#include <vorl/base/StringHash.h>

namespace Vorl
{

/// Spreads a number over all 64 bits, so that neighbouring keys fall into different buckets.
constexpr std::uint64_t MixHash( std::uint64_t key )
{
    key = key * ( ( 1ull << 21 ) - 1 ) - 1;
    key ^= key >> 24;
    key *= 265;
    key ^= key >> 14;
    key *= 21;
    key ^= key >> 28;
    return key * ( ( 1ull << 31 ) + 1 );
}

/// The hash of the engine's hash containers: texts by their StringHash, whatever has a GetHash by that,
/// numbers and enumerations by their value, and the rest through the standard library.
template<class Key>
struct StlHash
{
    using is_transparent = void;

    template<class Like>
    std::size_t operator()( const Like& key ) const
    {
        if constexpr ( std::is_convertible_v<const Like&, UtfStringView> )
            return MixHash( StringHash::CalcHash( key ) );
        else if constexpr ( requires { key.GetHash(); } )
            return MixHash( std::uint64_t( key.GetHash() ) );
        else if constexpr ( std::is_enum_v<Like> || std::is_integral_v<Like> )
            return MixHash( std::uint64_t( key ) );
        else
            return std::hash<Like>()( key );
    }
};

} // namespace Vorl
