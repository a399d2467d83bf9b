#pragma once

#include <cstdint>

#include <vorl/base/StringHash.h>

namespace Vorl
{

/// The identity of a reflected type: the StringHash of its name.
enum class TypeHash : std::uint32_t
{
    None = 0xFFFFFFFF
};

constexpr TypeHash ToTypeHash( UtfStringView typeName )
{
    return TypeHash( StringHash::CalcHash( typeName ) );
}

} // namespace Vorl
