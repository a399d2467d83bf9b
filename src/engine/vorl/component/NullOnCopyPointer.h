#pragma once

#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// Points to something that belongs to one object alone, without owning it: a copy of the object starts without.
template<class T>
class NullOnCopyPointer
{
public:
    NullOnCopyPointer( T* pointer )
        : m_pointer( pointer )
    {
    }

    NullOnCopyPointer( const NullOnCopyPointer& ) {}

    NullOnCopyPointer( NullOnCopyPointer&& other ) noexcept
        : m_pointer( std::exchange( other.m_pointer, nullptr ) )
    {
    }

    NullOnCopyPointer& operator=( NullOnCopyPointer other ) noexcept
    {
        m_pointer = other.m_pointer;
        return *this;
    }

    T* Get() const { return m_pointer; }

private:
    T* m_pointer = nullptr;
};

template<class T>
struct TypeNameOf<NullOnCopyPointer<T>>
{
    static constexpr auto value = FixedText{ "NullOnCopyPointer_" } + TypeNameOf<T>::value;
};

} // namespace Vorl
