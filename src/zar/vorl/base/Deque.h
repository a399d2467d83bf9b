#pragma once

#include <boost/container/deque.hpp>
#include <boost/container/list.hpp>

#include <vorl/memory/StlAllocatorProxy.h>

namespace Vorl
{

/// The double-ended queue.
template<class T>
using Deque = boost::container::deque<T, StlAllocatorProxy<T>>;

/// The linked list.
template<class T>
using List = boost::container::list<T, StlAllocatorProxy<T>>;

} // namespace Vorl
