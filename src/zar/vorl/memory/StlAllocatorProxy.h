#pragma once

#include <cstddef>
#include <new>
#include <type_traits>

#include <vorl/memory/Allocator.h>

namespace Vorl
{

/// The allocator of every engine container and string: a pointer to an engine allocator, by default the
/// process-wide core. A copied container uses its source's allocator, an assigned one keeps its own, a
/// moved one takes its source's along.
template<class T>
class StlAllocatorProxy
{
public:
    using value_type = T;
    using propagate_on_container_copy_assignment = std::false_type;
    using propagate_on_container_move_assignment = std::true_type;
    using propagate_on_container_swap = std::true_type;
    using is_always_equal = std::false_type;

    StlAllocatorProxy()
        : m_allocator( GetDefaultAllocatorCore() )
    {
    }

    StlAllocatorProxy( Allocator* allocator )
        : m_allocator( allocator )
    {
    }

    template<class U>
    StlAllocatorProxy( const StlAllocatorProxy<U>& other )
        : m_allocator( other.GetAllocator() )
    {
    }

    T* allocate( std::size_t count )
    {
        if ( count == 0 )
            return nullptr;
        if ( count <= std::size_t( -1 ) / 2 / sizeof( T ) )
            if ( void* memory = m_allocator->Allocate( count * sizeof( T ), alignof( T ) ) )
                return static_cast<T*>( memory );
        throw std::bad_alloc();
    }

    void deallocate( T* memory, std::size_t ) { m_allocator->Deallocate( memory ); }

    Allocator* GetAllocator() const { return m_allocator; }

    template<class U>
    bool operator==( const StlAllocatorProxy<U>& other ) const
    {
        return m_allocator == other.GetAllocator();
    }

private:
    Allocator* m_allocator;
};

} // namespace Vorl
