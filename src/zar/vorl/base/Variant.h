#pragma once

#include <optional>
#include <variant>

namespace Vorl
{

/// One of several types, or nothing: index 0 means empty, index k that the k-th listed type is held.
template<class... Types>
using Variant = std::variant<std::monostate, Types...>;

/// A value or nothing.
template<class T>
using Optional = std::optional<T>;

} // namespace Vorl
