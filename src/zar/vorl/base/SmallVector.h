#pragma once

#include <boost/container/small_vector.hpp>

#include <vorl/base/Vector.h>
#include <vorl/memory/DebugAllocator.h>

namespace Vorl
{

/// A growable array that keeps its first N elements inside itself, and further ones on the C heap.
template<class T, std::size_t N>
class SmallVector : public boost::container::small_vector<T, N, DebugAllocator<T>>
{
    using Base = boost::container::small_vector<T, N, DebugAllocator<T>>;

public:
    using Base::Base;
    SmallVector() = default;

    T& operator[]( std::size_t index )
    {
        if ( index >= Base::size() ) [[unlikely]]
            ReportOutOfBounds( index, Base::size() );
        return Base::data()[index];
    }

    const T& operator[]( std::size_t index ) const
    {
        if ( index >= Base::size() ) [[unlikely]]
            ReportOutOfBounds( index, Base::size() );
        return Base::data()[index];
    }
};

} // namespace Vorl
