#pragma once

#include <cstddef>
#include <cstdlib>
#include <new>

namespace Vorl
{

/// Standard allocator over the C heap. Messages and other texts that the allocators themselves may need
/// are composed with it, so that a report from inside an allocation cannot come back to it.
template<class T>
struct DebugAllocator
{
    using value_type = T;

    DebugAllocator() = default;

    template<class U>
    DebugAllocator( const DebugAllocator<U>& )
    {
    }

    T* allocate( std::size_t count )
    {
        if ( count <= std::size_t( -1 ) / sizeof( T ) )
            if ( void* memory = std::malloc( count * sizeof( T ) ) )
                return static_cast<T*>( memory );
        throw std::bad_alloc();
    }

    void deallocate( T* memory, std::size_t ) { std::free( memory ); }

    template<class U>
    bool operator==( const DebugAllocator<U>& ) const
    {
        return true;
    }
};

} // namespace Vorl
