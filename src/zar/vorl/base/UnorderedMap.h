#pragma once

#include <functional>

#include <boost/unordered_map.hpp>
#include <boost/unordered_set.hpp>

#include <vorl/base/StlHash.h>
#include <vorl/memory/StlAllocatorProxy.h>

namespace Vorl
{

/// The hash map.
template<class Key, class Value>
using UnorderedMap = boost::unordered_map<Key, Value, StlHash<Key>, std::equal_to<>,
    StlAllocatorProxy<std::pair<const Key, Value>>>;

/// The hash set.
template<class Key>
using UnorderedSet = boost::unordered_set<Key, StlHash<Key>, std::equal_to<>, StlAllocatorProxy<Key>>;

} // namespace Vorl
