#pragma once

#include <cstddef>

namespace Vorl
{

/// Reports a failed index test of an Array and throws std::out_of_range.
[[noreturn]] void ReportArrayIndex();

/// N elements in place. An index out of range is reported and thrown.
template<class T, std::size_t N>
class Array
{
public:
    using value_type = T;

    T& operator[]( int index ) { return const_cast<T&>( static_cast<const Array&>( *this )[index] ); }

    const T& operator[]( int index ) const
    {
        if ( unsigned( index ) >= N ) [[unlikely]]
            ReportArrayIndex();
        return m_elements[index];
    }

    static constexpr std::size_t size() { return N; }

    T* data() { return m_elements; }

    const T* data() const { return m_elements; }

    T* begin() { return m_elements; }

    const T* begin() const { return m_elements; }

    T* end() { return m_elements + N; }

    const T* end() const { return m_elements + N; }

    bool operator==( const Array& ) const = default;

    T m_elements[N]{}; // public, so that an Array can be written as a list of its elements
};

} // namespace Vorl
