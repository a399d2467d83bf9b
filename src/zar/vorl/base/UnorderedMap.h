#pragma once

#include <functional>

// GCC 12 takes the copying of these tables for an overflow.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Warray-bounds"
#pragma GCC diagnostic ignored "-Wstringop-overflow"
#include <boost/unordered_map.hpp>
#include <boost/unordered_set.hpp>
#pragma GCC diagnostic pop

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
