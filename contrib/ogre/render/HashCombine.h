#pragma once

#include <bit>
#include <cstdint>
#include <type_traits>

namespace Ogre
{

/// Folds numbers, enumerators and floats into a 64-bit key, one after the other:
///
///     const std::uint64_t key = hashCombine( 0, stateHash, operationType );
template<class... Values>
constexpr std::uint64_t hashCombine( std::uint64_t hash, Values... values )
{
    const auto fold = [&]<class Value>( Value value )
    {
        constexpr std::uint64_t cFactor = 0xC6A4A7935BD1E995;
        std::uint64_t bits;
        if constexpr ( std::is_same_v<Value, float> )
            bits = std::bit_cast<std::uint32_t>( value == 0 ? 0.0f : value ); // both zeros are one
        else
            bits = std::uint64_t( value );
        bits *= cFactor;
        bits ^= bits >> 47;
        hash = ( hash ^ bits * cFactor ) * cFactor + 0xE6546B64;
    };
    ( fold( values ), ... );
    return hash;
}

} // namespace Ogre
