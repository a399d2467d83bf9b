#pragma once

#include <boost/container/small_vector.hpp>

#include <vorl/base/Vector.h>
#include <vorl/memory/DebugAllocator.h>

namespace Vorl
{

/// A growable array that keeps its first N elements inside itself, and further ones on the C heap.
template<class T, std::size_t N>
class SmallVector : public CheckedArray<boost::container::small_vector<T, N, DebugAllocator<T>>>
{
public:
    using CheckedArray<boost::container::small_vector<T, N, DebugAllocator<T>>>::CheckedArray;
};

} // namespace Vorl
