#pragma once

#include <compare>

#include <vorl/base/SmallVector.h>
#include <vorl/reflection/TypeHash.h>

namespace Vorl
{

/// The name of a component value that many entities share.
struct SharedComponentHash
{
    TypeHash m_typeHash = TypeHash( 0 );
    std::uint32_t m_valueHash = 0; ///< tells the values of a type apart; chosen by whoever sets them

    constexpr std::uint64_t GetHash() const
    {
        return std::uint64_t( m_valueHash ) << 32 | std::uint32_t( m_typeHash );
    }

    constexpr auto operator<=>( const SharedComponentHash& ) const = default;
};

/// Sorted, with one value a type.
using SharedComponentHashes = SmallVector<SharedComponentHash, 2>;

} // namespace Vorl
