#pragma once

#include <type_traits>
#include <utility>

#include <vorl/base/Vector.h>

namespace Vorl
{

/// Whether a container keeps elements of this very type, constant or not, side by side.
template<class Container, class T>
concept ArrayOf = std::is_same_v<std::remove_cvref_t<decltype( *std::declval<Container&>().data() )>,
    std::remove_const_t<T>>;

/// Elements that somebody else owns. An index out of range is reported and thrown.
template<class T>
class ArrayView
{
public:
    constexpr ArrayView() = default;

    constexpr ArrayView( T* elements, std::size_t size )
        : m_elements( elements )
        , m_size( size )
    {
    }

    template<ArrayOf<T> Container>
    constexpr ArrayView( Container& container )
        : ArrayView( container.data(), container.size() )
    {
    }

    T& operator[]( std::size_t index ) const
    {
        if ( index >= m_size ) [[unlikely]]
            ReportOutOfBounds( index, m_size );
        return m_elements[index];
    }

    constexpr std::size_t size() const { return m_size; }

    constexpr bool empty() const { return m_size == 0; }

    constexpr T* data() const { return m_elements; }

    constexpr T* begin() const { return m_elements; }

    constexpr T* end() const { return m_elements + m_size; }

private:
    T* m_elements = nullptr;
    std::size_t m_size = 0;
};

} // namespace Vorl
