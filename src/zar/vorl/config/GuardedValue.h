#pragma once

#include <mutex>
#include <utility>

namespace Vorl
{

/// Used like a std::atomic, for values that no processor reads in one piece.
template<class T>
class GuardedValue
{
public:
    GuardedValue( T value )
        : m_value( std::move( value ) )
    {
    }

    operator T() const
    {
        const std::lock_guard lock( m_mutex );
        return m_value;
    }

    void operator=( const T& value )
    {
        const std::lock_guard lock( m_mutex );
        m_value = value;
    }

private:
    mutable std::mutex m_mutex;
    T m_value;
};

} // namespace Vorl
