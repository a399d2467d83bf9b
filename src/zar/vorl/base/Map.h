#pragma once

#include <functional>

#include <boost/container/flat_map.hpp>
#include <boost/container/flat_set.hpp>
#include <boost/container/map.hpp>

#include <vorl/memory/StlAllocatorProxy.h>

namespace Vorl
{

/// The ordered map. Text keys are found by view without a copy.
template<class Key, class Value>
using Map = boost::container::map<Key, Value, std::less<>, StlAllocatorProxy<std::pair<const Key, Value>>>;

/// A map kept as a sorted array: the quickest to search and walk while it changes seldom.
template<class Key, class Value>
using FlatMap = boost::container::flat_map<Key, Value, std::less<>, StlAllocatorProxy<std::pair<Key, Value>>>;

/// A set kept as a sorted array.
template<class Key>
using FlatSet = boost::container::flat_set<Key, std::less<>, StlAllocatorProxy<Key>>;

} // namespace Vorl
