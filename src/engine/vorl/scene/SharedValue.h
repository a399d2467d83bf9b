#pragma once

#include <atomic>

namespace Vorl
{

/// A value that one thread sets while others may read it, and that is copied like a plain one.
template<class T>
class SharedValue
{
public:
    constexpr SharedValue( T value )
        : m_value( value )
    {
    }

    SharedValue( const SharedValue& other )
        : m_value( T( other ) )
    {
    }

    SharedValue& operator=( const SharedValue& other )
    {
        m_value.store( other, std::memory_order_release );
        return *this;
    }

    operator T() const { return m_value.load( std::memory_order_acquire ); }

private:
    std::atomic<T> m_value;
};

} // namespace Vorl
