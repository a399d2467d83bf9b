#pragma once

#include <source_location>

#include <boost/container/vector.hpp>

#include <vorl/memory/StlAllocatorProxy.h>

namespace Vorl
{

/// Reports an index at or past a size and throws std::out_of_range.
[[noreturn]] void ReportOutOfBounds(
    std::size_t index, std::size_t size, std::source_location location = std::source_location::current() );

/// Reports that a first element was asked of an empty container, and throws std::out_of_range.
[[noreturn]] void ReportEmpty( std::source_location location = std::source_location::current() );

/// An array whose index is tested: one out of range is reported and thrown.
template<class Base>
class CheckedArray : public Base
{
public:
    using Base::Base;
    CheckedArray() = default;

    typename Base::reference operator[]( std::size_t index )
    {
        Check( index );
        return Base::data()[index];
    }

    typename Base::const_reference operator[]( std::size_t index ) const
    {
        Check( index );
        return Base::data()[index];
    }

private:
    void Check( std::size_t index ) const
    {
        if ( index >= Base::size() ) [[unlikely]]
            ReportOutOfBounds( index, Base::size() );
    }
};

/// The engine's growable array. It grows by 8/5, and an index out of range is reported and thrown.
template<class T>
class Vector : public CheckedArray<boost::container::vector<T, StlAllocatorProxy<T>>>
{
    using Base = CheckedArray<boost::container::vector<T, StlAllocatorProxy<T>>>;

public:
    using Base::Base;
    Vector() = default;

    /// Removes the first element and hands it back. That there is none is reported and thrown.
    T PopFront()
    {
        if ( Base::empty() ) [[unlikely]]
            ReportEmpty();
        T first = std::move( Base::front() );
        Base::erase( Base::begin() );
        return first;
    }
};

} // namespace Vorl
